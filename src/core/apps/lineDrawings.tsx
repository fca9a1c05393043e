import type { ReactNode } from 'react'
import type { AppIconProps } from './appIconGlyph.tsx'

interface DrawingProps extends AppIconProps {
  strokeWidth?: number
}

/** A line drawing whose main shape also stands under it as a faint fill. */
const drawing =
  (shape: string, details: ReactNode) =>
  ({ size = 24, strokeWidth = 2, className, style }: DrawingProps) => (
    <svg
      aria-hidden
      width={size}
      height={size}
      viewBox="0 0 24 24"
      fill="none"
      stroke="currentColor"
      strokeWidth={strokeWidth}
      strokeLinecap="round"
      strokeLinejoin="round"
      className={className}
      style={style}
    >
      <path d={shape} fill="currentColor" stroke="none" opacity="0.1" />
      <path d={shape} />
      {details}
    </svg>
  )

export const PaletteDrawing = drawing(
  'M12 3a9 9 0 1 0 0 18c1.4 0 2.1-1 2.1-2.1 0-1.5-1.1-1.7-1.1-3 0-1.1.9-1.9 2-1.9h2.5A3.5 3.5 0 0 0 21 10.5C21 6.3 17 3 12 3Z',
  <path d="M7.5 12.5h.01M8.5 8.5h.01M12.5 7h.01M16.5 9h.01" />,
)

export const InputFieldDrawing = drawing(
  'M5 6h14a2 2 0 0 1 2 2v8a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2V8a2 2 0 0 1 2-2Z',
  <path d="M7 9.5v5M11 12h4" />,
)

export const TargetDrawing = drawing(
  'M12 5a7 7 0 1 0 0 14 7 7 0 0 0 0-14Z',
  <path d="M12 2v4M12 18v4M2 12h4M18 12h4M12 12h.01" />,
)

export const BellDrawing = drawing(
  'M6 10a6 6 0 0 1 12 0c0 5 2 6 2 7H4c0-1 2-2 2-7Z',
  <>
    <path d="M10 20.5a2.2 2.2 0 0 0 4 0" />
    <circle cx="18.5" cy="5" r="2.2" fill="currentColor" stroke="none" />
  </>,
)

export const WandDrawing = drawing(
  'M14.5 7 17 9.5 6.5 20 4 17.5Z',
  <path d="M12.5 9 15 11.5M19 3v4M17 5h4M20 13v2M19 14h2" />,
)

export const PlugDrawing = drawing(
  'M4 9h5v6H4a2 2 0 0 1-2-2v-2a2 2 0 0 1 2-2Z',
  <>
    <path d="M9 10.5h2.5M9 13.5h2.5" />
    <path d="M22 12h-2M20 8h-3.5a1.5 1.5 0 0 0-1.5 1.5v5a1.5 1.5 0 0 0 1.5 1.5H20Z" />
  </>,
)
