/** Whether a browser shows files of this MIME type without running anything in them. */
export const isHarmless = (type: string) =>
  /^(image\/(?!svg|hei|tif)|audio\/|video\/|application\/pdf|text\/plain)/.test(type)
