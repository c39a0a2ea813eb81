/** The pictures of emoji are read as the text of their SVG. */
declare module '~icons/fluent-emoji-flat/*' {
  const svg: string
  export default svg
}
