import { type CSSProperties, useState } from 'react'
import type { Watermark } from './watermarks.ts'

/** The theme keeps whole colours, where stored ones may still ask for the parts of one. */
const paint = (color: string) => color.replace(/^hsl\((var\(--[\w-]+\))\)$/, '$1')

/** A page as it will look, with the watermark over it. */
export function WatermarkPreview({ watermark }: { watermark: Watermark }) {
  const [lines] = useState(() => Array.from({ length: 12 }, () => 60 + Math.random() * 35))
  const text = watermark.text
    .replace('{{date}}', new Date().toLocaleDateString('en-US'))
    .replace('{{recipient}}', 'Alex Morgan')
    .replace('{{doc_id}}', 'DOC-2026-001')
  const { position, rotation, enabled } = watermark
  const centred = 'translate(-50%, -50%)'
  const place: CSSProperties =
    position === 'header'
      ? { top: 16, left: '50%', transform: 'translateX(-50%)' }
      : position === 'footer'
        ? { bottom: 16, left: '50%', transform: 'translateX(-50%)' }
        : { top: '50%', left: '50%', transform: `${centred} rotate(${rotation}deg)` }
  return (
    <div
      role="img"
      aria-label="Preview"
      className="relative flex aspect-[3/4] w-full flex-col gap-3 overflow-hidden rounded-md border bg-white p-6"
    >
      {lines.map((width, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the lines are all alike
        <span key={i} className="h-2 rounded-xs bg-neutral-200" style={{ width: `${width}%` }} />
      ))}
      {enabled && (
        <div
          className="pointer-events-none absolute select-none whitespace-nowrap font-bold tracking-widest"
          style={{
            ...place,
            color: paint(watermark.color),
            opacity: watermark.opacity,
            fontSize: watermark.fontSize / 2,
          }}
        >
          {position === 'tiled'
            ? [0, 1, 2].map((row) => (
                <div key={row} className="flex gap-8 py-4">
                  <span>{text}</span>
                  <span>{text}</span>
                </div>
              ))
            : text}
        </div>
      )}
    </div>
  )
}
