import { readNumber, readText } from '#lib/read.ts'
import type { SlideElement, Values } from '../model/slide.ts'

/** PowerPoint's own names of the shapes that it draws as we do. */
export const nativeShapes: Readonly<Record<string, string>> = {
  rectangle: 'rect',
  'rounded-rect': 'roundRect',
  circle: 'ellipse',
  ellipse: 'ellipse',
  triangle: 'triangle',
  diamond: 'diamond',
  'line-h': 'line',
  'line-v': 'line',
  line: 'line',
}

/** Whether an element goes into a file as a picture, because nothing there looks like it. */
export function needsRasterExport({
  type,
  content,
  style,
}: Pick<SlideElement, 'type' | 'content' | 'style'>): boolean {
  if (type === 'code' || type === 'icon' || type === 'video') return true
  if (style.backdropBlur || style.backdropFilter) return true
  if (
    readText(style.boxShadow, '')
      .replace(/\([^)]*\)/g, '')
      .includes(',')
  )
    return true
  if (type === 'text') {
    return (
      style.fillMode === 'gradient' ||
      Boolean(style.textGlowEnabled || style.textNeonEnabled || style.text3dEnabled)
    )
  }
  return (
    type === 'shape' && Boolean(content.shapeType) && !(String(content.shapeType) in nativeShapes)
  )
}

const names: Record<string, string> = { white: 'FFFFFF', black: '000000' }

/** Six digits and how much shows through, from what a style holds; nothing for what can't be seen. */
export function fileColor(value: unknown): { color: string; transparency?: number } | undefined {
  const text = readText(value, '').trim()
  if (!text || text === 'transparent' || text === 'none') return undefined
  const clear = (alpha: number) =>
    alpha < 1 ? { transparency: Math.round((1 - alpha) * 100) } : {}
  const digits = /^#?([\da-f]{3,8})$/i.exec(text)?.[1]
  if (digits) {
    const whole = digits.length < 6 ? [...digits].map((digit) => digit + digit).join('') : digits
    const alpha = whole.length === 8 ? Number.parseInt(whole.slice(6), 16) / 255 : 1
    return { color: whole.slice(0, 6).toUpperCase(), ...clear(alpha) }
  }
  const parts = /^rgba?\(([^)]+)\)$/i
    .exec(text)?.[1]
    ?.split(/[\s,/]+/)
    .map(Number)
  if (parts && parts.length >= 3 && parts.every(Number.isFinite)) {
    const color = parts.slice(0, 3).map((part) => Math.round(part).toString(16).padStart(2, '0'))
    return { color: color.join('').toUpperCase(), ...clear(parts[3] ?? 1) }
  }
  const named = names[text.toLowerCase()]
  return named ? { color: named } : undefined
}

/** The fill of a shape, of which a gradient keeps its first colour. */
export function fileFill(value: unknown, opacity: unknown) {
  const text = readText(value, '')
  const first = text.includes('gradient') ? (/#[\da-f]{3,6}/i.exec(text)?.[0] ?? '#CCCCCC') : text
  const fill = fileColor(first)
  const share = readNumber(opacity, 1)
  if (share >= 1) return fill
  const through = 1 - (1 - (fill?.transparency ?? 0) / 100) * share
  return { color: fill?.color ?? 'FFFFFF', transparency: fill ? Math.round(through * 100) : 100 }
}

/** What lies behind a slide, where a file takes one colour only. */
export function fileBackground(value: string, type: string): string {
  if (type !== 'gradient') return fileColor(value)?.color ?? 'FFFFFF'
  const found = value.match(/#[\da-f]{3,8}/gi) ?? []
  return found.length >= 2 ? (fileColor(found[0])?.color ?? 'FFFFFF') : 'FFFFFF'
}

export const isBold = ({ fontWeight }: Values): boolean =>
  fontWeight === 'bold' || Number(fontWeight ?? 400) >= 700
