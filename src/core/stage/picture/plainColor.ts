const known = new Map<string, { color: string; opacity: number } | undefined>()
let pen: CanvasRenderingContext2D | null | undefined

/**
 * A computed colour as every program that opens an SVG knows it, and how much of it covers; nothing for one that can't be
 * seen. Browsers answer in the notation in which it was written, which few others read.
 */
export function plainColor(computed: string): { color: string; opacity: number } | undefined {
  if (known.has(computed)) return known.get(computed)
  if (pen === undefined) {
    const canvas = document.createElement('canvas')
    canvas.width = 1
    canvas.height = 1
    pen = canvas.getContext('2d', { willReadFrequently: true })
  }
  if (!pen || !computed || computed === 'none') return undefined
  pen.clearRect(0, 0, 1, 1)
  pen.fillStyle = '#000'
  pen.fillStyle = computed
  pen.fillRect(0, 0, 1, 1)
  const [r, g, b, a] = pen.getImageData(0, 0, 1, 1).data
  const digits = [r, g, b].map((part) => part!.toString(16).padStart(2, '0')).join('')
  const found = a
    ? { color: `#${digits}`, opacity: Math.round((a / 255) * 1000) / 1000 }
    : undefined
  known.set(computed, found)
  return found
}
