/** How many colours a picture has. */
export const colours = 16

/** A GIF of pixels that name their place in the palette. */
export function gif(pixels: Uint8Array, width: number, palette: number[][]) {
  const height = pixels.length / width
  const size = [width & 255, width >> 8, height & 255, height >> 8]
  const data = compress(pixels)
  const blocks = Array.from({ length: Math.ceil(data.length / 255) }, (_, index) => {
    const block = data.slice(index * 255, index * 255 + 255)
    return [block.length, ...block]
  })
  return Buffer.concat([
    Buffer.from('GIF89a'),
    Buffer.from([...size, 0xf3, 0, 0, ...palette.flat()]),
    Buffer.from([0x2c, 0, 0, 0, 0, ...size, 0, 4]),
    Buffer.from([...blocks.flat(), 0, 0x3b]),
  ])
}

/** LZW: a run of pixels that came before travels as one code. */
function compress(pixels: Uint8Array) {
  const [clear, end] = [colours, colours + 1]
  const bytes: number[] = []
  const known = new Map<number, number>()
  let [rest, bits, size, next] = [0, 0, 5, end + 1]
  const write = (code: number) => {
    rest |= code << bits
    for (bits += size; bits >= 8; bits -= 8) {
      bytes.push(rest & 255)
      rest >>>= 8
    }
  }
  write(clear)
  let run = pixels[0]
  for (const pixel of pixels.subarray(1)) {
    const longer = known.get(run * colours + pixel)
    if (longer === undefined) {
      write(run)
      if (next === 4096) {
        write(clear)
        known.clear()
        ;[size, next] = [5, end + 1]
      } else {
        if (next === 1 << size) size++
        known.set(run * colours + pixel, next++)
      }
    }
    run = longer ?? pixel
  }
  write(run)
  write(end)
  return [...bytes, rest]
}
