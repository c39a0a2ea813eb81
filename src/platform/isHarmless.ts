/** Whether a browser can show files of this MIME type without running code from them. */
export const isHarmless = (type: string) =>
  /^(image\/(?!svg|hei|tif)|audio\/|video\/|application\/pdf|text\/plain)/.test(type)
