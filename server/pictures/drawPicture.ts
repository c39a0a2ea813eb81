import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'

/** A light and a strong shade of each colour, for gradients. */
const colours = {
  blue: ['#7cc0ff', '#3f97f2'],
  deep: ['#5a8fe0', '#2b62b8'],
  green: ['#5fd3a0', '#2fb67c'],
  orange: ['#ffbe6b', '#f5972f'],
  amber: ['#ffd36e', '#f8b62d'],
  red: ['#ff8f86', '#ee5a52'],
  violet: ['#aa9dff', '#7d6ef0'],
  teal: ['#63d5d9', '#22b0b8'],
  grey: ['#c0cad4', '#97a3b0'],
  ink: ['#8494a4', '#4a5968'],
  white: ['#ffffff', '#ffffff'],
} as const

type Colour = keyof typeof colours
type Kind = 'line' | 'soft' | 'tile' | 'disc' | 'round' | 'slot' | 'person' | 'file' | 'stamp' | 'empty'
/** Kind, icon or text, and colour. Some drawings only have a name. */
export type Design =
  `${Kind} ${string} ${Colour}` | `file ${Colour}` | 'map' | 'sky' | 'logo' | 'handle' | 'mark' | 'play'

type Icons = Record<string, { body: string } | undefined>
let icons: Icons | undefined
const require = createRequire(import.meta.url)

/** Draws an icon of 24 units at a position and size. */
export function drawIcon(name: string, colour: string, x = 0, y = x, size = 48 - 2 * x, stroke = 2) {
  icons ??= (
    JSON.parse(readFileSync(require.resolve('@iconify-json/tabler/icons.json'), 'utf8')) as { icons: Icons }
  ).icons
  const found = icons[name]
  if (!found) throw new Error(`No icon is called ${name}`)
  const body = found.body.replace('stroke-width="2"', `stroke-width="${stroke}"`)
  return `<g color="${colour}" transform="translate(${x} ${y}) scale(${size / 24})">${body}</g>`
}

const svg = (content: string, width = 48, height = 48) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">${content}</svg>`

const shade = ([light, strong]: readonly [string, string]) =>
  `<linearGradient id="shade" x2="1" y2="1"><stop stop-color="${light}"/><stop offset="1" stop-color="${strong}"/></linearGradient>`

const font = `font-family="PingFang SC,Noto Sans CJK SC,Microsoft YaHei,sans-serif" text-anchor="middle"`

const kinds: Record<Kind, (text: string, colour: readonly [string, string]) => string> = {
  line: (name, [, strong]) => svg(drawIcon(name, strong, 3, 3, 42, 1.75)),
  soft: (name, [, strong]) =>
    svg(
      `<rect width="48" height="48" rx="13" fill="${strong}" opacity=".13"/>${drawIcon(name, strong, 11, 11, 26)}`,
    ),
  tile: (name, colour) =>
    svg(
      `${shade(colour)}<rect width="48" height="48" rx="13" fill="url(#shade)"/>${drawIcon(name, 'white', 10.5, 10.5, 27)}`,
    ),
  disc: (name, [, strong]) =>
    svg(`<circle cx="24" cy="24" r="22" fill="${strong}"/>${drawIcon(name, 'white', 11, 11, 26, 2.6)}`),
  round: (name, colour) =>
    svg(
      `${shade(colour)}<ellipse cx="52" cy="60" rx="34" ry="32" fill="${colour[1]}" opacity=".1"/><ellipse cx="52" cy="57" rx="38" ry="37" fill="${colour[1]}" opacity=".12"/><circle cx="52" cy="50" r="38" fill="url(#shade)"/>${drawIcon(name, 'white', 32, 30, 40, 2.2)}`,
      104,
      104,
    ),
  slot: (name, [light, strong]) =>
    svg(
      `<rect x="1" y="1" width="46" height="46" rx="11" fill="#f7f9fb" stroke="${light}" stroke-width="1.2" stroke-dasharray="4 3"/>${drawIcon(name, strong, 12, 12, 24, 1.8)}`,
    ),
  person: (name, colour) =>
    svg(
      `${shade(colour)}<rect width="96" height="96" fill="url(#shade)"/>${drawIcon(name, 'white', 20, 20, 56, 1.6)}`,
      96,
      96,
    ),
  file: (text, [light, strong]) =>
    svg(
      `<path d="M5 0h24l17 17v34a5 5 0 0 1-5 5H5a5 5 0 0 1-5-5V5a5 5 0 0 1 5-5z" fill="${strong}"/><path d="M29 0l17 17H34a5 5 0 0 1-5-5z" fill="${light}"/>${
        text
          ? `<text x="23" y="${text.length > 1 ? 42 : 44}" ${font} font-size="${text.length > 1 ? 15 : 24}" font-weight="700" fill="white">${text}</text>`
          : '<path d="M11 28h24M11 36h24M11 44h14" stroke="white" stroke-width="3" stroke-linecap="round"/>'
      }`,
      46,
      56,
    ),
  stamp: (text, [, strong]) =>
    svg(
      `<g transform="rotate(-18 60 60)" fill="none" stroke="${strong}" opacity=".8"><circle cx="60" cy="60" r="51" stroke-width="3"/><circle cx="60" cy="60" r="44" stroke-width="1.2" stroke-dasharray="3 3"/><path d="M34 38h52M34 82h52" stroke-width="1.2"/><text x="60" y="${text.length > 3 ? 67.5 : 69}" ${font} font-size="${text.length > 3 ? 20 : 25}" font-weight="700" fill="${strong}" stroke="none">${text}</text></g>`,
      120,
      120,
    ),
  empty: (name, colour) =>
    svg(
      `${shade(colour)}<ellipse cx="120" cy="150" rx="86" ry="12" fill="#e9eff6"/><circle cx="120" cy="82" r="64" fill="#eef5fc"/>
<rect x="82" y="36" width="66" height="86" rx="9" fill="white" stroke="#dbe6f1" transform="rotate(-9 115 80)"/>
<rect x="88" y="34" width="68" height="90" rx="9" fill="white" stroke="#d5e2ef"/>
<path d="M100 92h44M100 104h28" stroke="#dfe8f1" stroke-width="5" stroke-linecap="round"/>
<rect x="103" y="45" width="38" height="38" rx="11" fill="url(#shade)"/>${drawIcon(name, 'white', 110, 52, 24)}
<circle cx="48" cy="56" r="5" fill="#cfe4fa"/><circle cx="196" cy="104" r="7" fill="#d9eafc"/><path d="M187 40v12M181 46h12M56 112v10M51 117h10" stroke="#bcd9f7" stroke-width="3" stroke-linecap="round"/>`,
      240,
      170,
    ),
}

const sky = `${shade(['#8fcaff', '#4f9ff5'])}<rect width="750" height="400" fill="url(#shade)"/><g fill="white"><circle cx="640" cy="60" r="170" opacity=".1"/><circle cx="700" cy="330" r="120" opacity=".08"/><circle cx="90" cy="390" r="150" opacity=".09"/></g>`

const drawings: Record<string, () => string> = {
  sky: () => svg(sky, 750, 400),
  handle: () => svg('<rect x="4" y="4" width="40" height="5" rx="2.5" fill="#d3dbe4"/>', 48, 13),
  mark: () => svg(`${shade(colours.blue)}<rect width="4" height="22" rx="2" fill="url(#shade)"/>`, 4, 22),
  play: () =>
    svg(
      '<circle cx="48" cy="48" r="46" fill="#101820" opacity=".45"/><circle cx="48" cy="48" r="45" fill="none" stroke="white" stroke-width="3"/><path d="M39 31.500a3 3 0 0 1 4.600-2.500l24 16.500a3 3 0 0 1 0 5L43.600 67a3 3 0 0 1-4.600-2.500z" fill="white"/>',
      96,
      96,
    ),
  map: () =>
    svg(
      `<rect width="240" height="140" fill="#eef3ee"/><path d="M0 104c60-26 92 22 150-6s70-8 90-22v64H0z" fill="#cfe6fb"/><g stroke="white" stroke-width="10"><path d="M-10 44l260-26M52-10l32 160M176-10l-18 160" /></g><g fill="#dfe9dd"><rect x="98" y="48" width="44" height="30" rx="4"/><rect x="184" y="36" width="42" height="32" rx="4"/><rect x="6" y="54" width="42" height="30" rx="4"/></g><ellipse cx="120" cy="92" rx="13" ry="4" fill="#20303f" opacity=".2"/>${drawIcon('map-pin-filled', colours.red[1], 92, 38, 56)}`,
      240,
      140,
    ),
  logo: () => readFileSync(new URL('../../public/icon.svg', import.meta.url), 'utf8'),
}

export function drawPicture(design: Design) {
  const [kind, ...words] = design.split(' ')
  const drawFixed = drawings[kind]
  if (drawFixed) return drawFixed()
  const colour = words.pop() as Colour
  return kinds[kind as Kind](words.join(' '), colours[colour])
}
