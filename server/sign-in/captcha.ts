import { randomInt } from 'node:crypto'
import { GifWriter } from 'omggif'

/** Letters that can't be confused, as lines: "06 20 46" is a line from x 0, y 6 over 2, 0 to 4, 6. */
const strokes: Record<string, string> = {
  A: '06 20 46,14 34',
  C: '41 30 10 01 05 16 36 45',
  E: '40 00 06 46,03 33',
  F: '40 00 06,03 33',
  H: '00 06,40 46,03 43',
  K: '00 06,40 03 46',
  L: '00 06 46',
  M: '06 00 23 40 46',
  N: '06 00 46 40',
  P: '06 00 30 41 42 33 03',
  R: '06 00 30 41 42 33 03,23 46',
  T: '00 40,20 26',
  U: '00 05 16 36 45 40',
  X: '00 46,40 06',
  Y: '00 23 40,23 26',
  Z: '00 40 06 46',
}
const letters = Object.keys(strokes)

const width = 200
const height = 80
const ink = [43, 127, 224]
const colours = 16
/** Shades from white to the colour of the ink. */
const palette = Array.from({ length: colours }, (_, shade) =>
  ink.reduce((rgb, value) => (rgb << 8) | Math.round(255 - ((255 - value) * shade) / (colours - 1)), 0),
)

type Line = [x1: number, y1: number, x2: number, y2: number]

const randomBetween = (low: number, high: number) => low + (randomInt(1000) / 1000) * (high - low)

/** Returns the lines of a letter, slightly turned and moved. */
function linesOf(letter: string, place: number): Line[] {
  const angle = randomBetween(-0.3, 0.3)
  const size = randomBetween(6.6, 8)
  const [left, top] = [28 + place * 48 + randomBetween(-4, 4), 40 + randomBetween(-6, 6)]
  const toPixel = (point: string) => {
    const [x, y] = [(Number(point[0]) - 2) * size, (Number(point[1]) - 3) * size]
    return [
      left + x * Math.cos(angle) - y * Math.sin(angle),
      top + x * Math.sin(angle) + y * Math.cos(angle),
    ] as const
  }
  return strokes[letter].split(',').flatMap(stroke => {
    const points = stroke.split(' ').map(toPixel)
    return points.slice(1).map((point, index): Line => [...points[index], ...point])
  })
}

function distance(x: number, y: number, [x1, y1, x2, y2]: Line) {
  const [dx, dy] = [x2 - x1, y2 - y1]
  const position = Math.min(1, Math.max(0, ((x - x1) * dx + (y - y1) * dy) / (dx * dx + dy * dy)))
  return Math.hypot(x - x1 - position * dx, y - y1 - position * dy)
}

/** Returns the range of pixels around two coordinates, within the picture. */
const pixelRange = (one: number, other: number, margin: number, end: number) => [
  Math.max(0, Math.floor(Math.min(one, other) - margin)),
  Math.min(end, Math.max(one, other) + margin),
]

/** Each pixel is an index of the palette. */
function gifOf(pixels: Uint8Array) {
  const file = Buffer.alloc(2 * pixels.length)
  const writer = new GifWriter(file, width, height, { palette })
  writer.addFrame(0, 0, width, height, [...pixels])
  return file.subarray(0, writer.end())
}

export function drawCaptcha() {
  const text = Array.from({ length: 4 }, () => letters[randomInt(letters.length)]).join('')
  const pixels = new Uint8Array(width * height)
  const [wave, phase] = [randomBetween(14, 20), randomBetween(0, 6)]
  /** Draws a wavy line. To save time, only pixels near the line are visited. */
  function draw(line: Line, thickness: number, darkness: number) {
    const [x1, y1, x2, y2] = line
    const [left, right] = pixelRange(x1, x2, 3 + thickness, width)
    const [top, bottom] = pixelRange(y1, y2, 3 + thickness, height)
    for (let y = top; y < bottom; y++)
      for (let x = left; x < right; x++) {
        const gap = distance(x + 2.5 * Math.sin(y / wave + phase), y + 3 * Math.sin(x / wave + phase), line)
        const shade = (colours - 1) * darkness * Math.min(1, Math.max(0, thickness - gap))
        pixels[y * width + x] = Math.max(pixels[y * width + x], Math.round(shade))
      }
  }
  for (const line of [...text].flatMap(linesOf)) draw(line, 3, 1)
  for (let count = 0; count < 3; count++)
    draw([0, randomBetween(10, 70), width, randomBetween(10, 70)], 1.2, 0.6)
  return { text, img: gifOf(pixels).toString('base64') }
}
