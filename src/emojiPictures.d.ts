/** Emoji icons are imported as SVG text. */
declare module '~icons/fluent-emoji-flat/*' {
  const svg: string
  export default svg
}
