/** Converts seconds to hours, minutes and seconds: 3725 is "1时2分5秒". */
export const readingTimeText = (seconds = 0) =>
  `${Math.floor(seconds / 3600)}时${Math.floor((seconds % 3600) / 60)}分${Math.floor(seconds % 60)}秒`
