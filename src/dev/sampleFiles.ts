import type { AttachmentItem } from '@/api/records/common'

export const sampleFile = (name: string, more: Partial<AttachmentItem> = {}): AttachmentItem => ({
  uid: name,
  name,
  url: `files/${name}`,
  type: name.split('.').at(-1)!,
  ...more,
})

export function samplePicture(name: string, hue: number, width = 600, height = 800) {
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><rect width="100%" height="100%" fill="hsl(${hue} 60% 70%)"/><circle cx="50%" cy="50%" r="25%" fill="white"/></svg>`
  const url = `data:image/svg+xml,${encodeURIComponent(drawing)}#.svg`
  return sampleFile(name, { url, defaultUrl: true })
}
