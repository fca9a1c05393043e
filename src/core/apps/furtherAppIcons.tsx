import { Megaphone, Scale, SwatchBook } from 'lucide-react'
import { type AppIconComponent, frameOf, tileShape, useDrawingNumber } from './appIconGlyph.tsx'
import { gatheronAppIcon, tile } from './appIcons.tsx'

/** A picture with a name of its own, for places where the app's name doesn't stand beside it. */
const picture =
  (name: string, drawing: string): AppIconComponent =>
  ({ size = 24, className, style }) => (
    <img
      alt={name}
      src={`data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24">${drawing}</svg>`)}`}
      {...(typeof size === 'number' && { width: size, height: size })}
      className={className}
      style={style}
    />
  )

export const recordiaPicture = picture(
  'Recordia',
  '<rect x="1" y="1" width="22" height="22" rx="6" fill="#0891b2"/><path d="M6 10.5v3M9 8v8m3-10v12m3-9v6m3-4.5v3" stroke="#fff" stroke-width="1.6" stroke-linecap="round"/>',
)

export const linguoraPicture = picture(
  'Linguora',
  '<rect x="1" y="1" width="22" height="22" rx="6" fill="#7c3aed"/><path d="M5.5 7.5h8v5h-4l-2.5 2v-2H5.5z" fill="#fff"/><path d="M15 10.5h3.5v5H17v2l-2.5-2H11V14h4z" fill="#fff" opacity=".65"/>',
)

function Eye() {
  const number = useDrawingNumber()
  const [background, iris, glow] = ['bg', 'iris', 'glow'].map((part) => `eye-${part}-${number}`)
  return (
    <>
      <defs>
        <linearGradient id={background} x1="0" y1="0" x2="1" y2="1">
          <stop offset="0" stopColor="#1E1B4B" />
          <stop offset="1" stopColor="#3730A3" />
        </linearGradient>
        <linearGradient id={iris} x1="0" y1="0" x2="0" y2="1">
          <stop offset="0" stopColor="#312E81" />
          <stop offset="1" stopColor="#1E1B4B" />
        </linearGradient>
        <radialGradient id={glow}>
          <stop offset="0" stopColor="#FBBF24" stopOpacity="0.55" />
          <stop offset="1" stopColor="#FBBF24" stopOpacity="0" />
        </radialGradient>
      </defs>
      <rect {...tileShape} fill={`url(#${background})`} />
      <path
        d="M4 12.5c2.2-3.4 4.9-5.1 8-5.1s5.8 1.7 8 5.1c-2.2 3.4-4.9 5.1-8 5.1s-5.8-1.7-8-5.1Z"
        stroke="white"
        strokeOpacity="0.9"
        strokeWidth="1.25"
        strokeLinejoin="round"
      />
      <circle cx="12" cy="12.5" r="4.6" fill={`url(#${glow})`} />
      <circle
        cx="12"
        cy="12.5"
        r="3.4"
        fill={`url(#${iris})`}
        stroke="white"
        strokeOpacity="0.25"
        strokeWidth="0.4"
      />
      <circle cx="12" cy="12.5" r="1.45" fill="#F59E0B" />
      <circle cx="12.7" cy="11.8" r="0.42" fill="#FEF3C7" />
      <path d="M18.5 4.5v2.4m-1.2-1.2h2.4" stroke="#FBBF24" strokeLinecap="round" />
    </>
  )
}

export const eyeEmblem: AppIconComponent = (props) => (
  <svg aria-hidden {...frameOf(props)}>
    <Eye />
  </svg>
)

/** Apps that are known by an id outside the suite's own list. */
export const furtherAppIcons: Record<string, AppIconComponent> = {
  heraldo: tile(Megaphone, '#ef4444', '#b91c1c'),
  juriva: tile(Scale, '#dc2626', '#991b1b'),
  huewell: tile(SwatchBook, '#6366F1', '#4338CA'),
  gatheron: gatheronAppIcon,
  recordia: recordiaPicture,
}
