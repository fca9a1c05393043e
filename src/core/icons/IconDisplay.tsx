/*
 * Turns a stored icon string into what is seen, whichever kind it is. The string is tested in a
 * fixed order: empty, named icon of a collection, bare older name, picture, and at last plain text
 * such as an emoji. Style and greyness come from the reader's settings unless the caller overrides
 * them, and are passed down to the view for the kind that was found. Named icons end in
 * CollectionIcon, and pictures wait for a signed address first.
 */
import { Shapes } from 'lucide-react'
import type { CSSProperties, ReactNode } from 'react'
import { cn } from '#core/ui/cn.ts'
import { CollectionIcon } from './CollectionIcon.tsx'
import { useIconDisplaySettings, usePackStyle } from './displaySettings.ts'
import { type IconStyle, type NamedIcon, readNamedIcon, resolveIconStyle } from './iconNames.ts'
import { lineIcons } from './lineIcons.ts'
import { isImageReference, useSignedIconUrl } from './storedIcons.ts'

const sizes = { xs: 'size-3', sm: 'size-4', md: 'size-6', lg: 'size-12' }

interface IconDisplayProps {
  /** An icon's name, an uploaded or other picture, or a sign such as an emoji. */
  icon: string | null | undefined
  /** In place of an empty icon. */
  fallback?: ReactNode
  size?: keyof typeof sizes
  /** For pictures. */
  objectFit?: 'contain' | 'cover'
  /** For pictures: shows where they are transparent. */
  showCheckerboard?: boolean
  /** In place of what the reader likes to see. */
  styleOverride?: IconStyle
  monochromeOverride?: boolean
  className?: string
}

/** The icon that somebody chose for something, the same wherever it stands. */
export function IconDisplay({
  icon,
  fallback,
  size = 'sm',
  objectFit = 'contain',
  showCheckerboard = false,
  styleOverride,
  monochromeOverride,
  className,
}: IconDisplayProps) {
  const settings = useIconDisplaySettings()
  const packStyle = usePackStyle()
  // The caller's style comes first, then the reader's; "auto" in the settings means the style of
  // the pack.
  const style = styleOverride ?? (settings.style === 'auto' ? packStyle : settings.style)
  // An override of false counts too: it keeps the colours for a reader who has chosen grey.
  const isGrey = monochromeOverride ?? settings.monochrome
  const shape = cn(sizes[size], 'shrink-0', className)

  // The hooks above must run on each render, so this and the later early returns have to stay
  // below them.
  if (!icon)
    return fallback ?? <Shapes aria-hidden className={cn(shape, 'text-muted-foreground')} />
  const named = readNamedIcon(icon)
  if (named) {
    // The name in the wanted style may have no drawing. The stored name goes along with it, and is
    // drawn when the first turns out to be missing.
    const drawn = resolveIconStyle(named.iconName, style, settings.preferFilled)
    return <NamedIconView {...named} {...{ drawn, style, isGrey }} className={shape} />
  }
  // Names from before there were collections.
  if (/^[a-z][a-z\d-]*$/.test(icon)) {
    // A name like "home" is first looked up among the line icons at hand and otherwise drawn as
    // "lucide:home".
    const Line = lineIcons.get(icon)
    return Line ? (
      <Line aria-hidden className={shape} />
    ) : (
      <CollectionIcon name={`lucide:${icon}`} className={shape} />
    )
  }
  if (isImageReference(icon)) {
    return <PictureIcon {...{ icon, objectFit, showCheckerboard, isGrey }} className={shape} />
  }
  // Whatever is left is drawn as text that scales with its box: 85cqw is 85% of the container's
  // width, so a box of 16px gives letters of 13.6px.
  return (
    <span
      aria-hidden
      className={cn(
        '@container grid place-items-center overflow-clip',
        shape,
        isGrey && 'grayscale',
        shape,
      )}
    >
      <span className="whitespace-nowrap text-[85cqw] leading-none">{icon}</span>
    </span>
  )
}

/**
 * The inherited name is the stored one; the drawn name is the same icon after the style was
 * applied.
 */
interface NamedIconViewProps extends NamedIcon {
  drawn: string
  style: IconStyle
  isGrey: boolean
  className: string
}

function NamedIconView({
  iconName,
  drawn,
  primaryColor,
  secondaryColor,
  style,
  isGrey,
  className,
}: NamedIconViewProps) {
  // Grey icons lose their second tone, as do styles other than duotone.
  const secondTone = style === 'duotone' && !isGrey ? secondaryColor : undefined
  // The type is widened because CSSProperties doesn't know custom properties. The class below
  // reads this one to fill the parts that have an opacity.
  const look: CSSProperties & { '--icon-secondary-color'?: string } = isGrey
    ? {
        color: primaryColor ?? 'currentColor',
        opacity: 0.9,
        ...(!primaryColor && { filter: 'grayscale(100%)' }),
      }
    : { color: primaryColor, ...(secondTone && { '--icon-secondary-color': secondTone }) }
  return (
    <CollectionIcon
      name={drawn}
      otherwise={iconName}
      style={look}
      className={cn(
        className,
        // Two-tone icons draw their second tone as a faint one.
        secondTone && '[&_[opacity]]:fill-(--icon-secondary-color) [&_[opacity]]:opacity-100',
      )}
    />
  )
}

interface PictureIconProps {
  icon: string
  objectFit: 'contain' | 'cover'
  showCheckerboard: boolean
  isGrey: boolean
  className: string
}

/**
 * One turn of the gradient has four quarters in alternating colours, which makes a tile of 12px
 * with two by two squares of 6px.
 */
const checkerboard = {
  background:
    'repeating-conic-gradient(var(--muted) 0 25%, var(--background) 0 50%) 0 0 / 12px 12px',
}

function PictureIcon({ icon, objectFit, showCheckerboard, isGrey, className }: PictureIconProps) {
  const url = useSignedIconUrl(icon)
  // The placeholder takes the same classes as the picture, so the size given to it is held while
  // the address is on its way.
  if (!url) {
    return (
      <span
        role="img"
        aria-label="Loading icon"
        className={cn(className, 'inline-block animate-shimmer rounded-md bg-muted')}
      />
    )
  }
  // On a checkerboard the outer span takes the caller's size and the picture fills it; without one
  // the picture takes that size itself.
  const picture = (
    <img
      src={url}
      alt="Icon"
      className={cn(
        'rounded-md',
        objectFit === 'cover' ? 'object-cover' : 'object-contain',
        isGrey && 'grayscale',
        showCheckerboard ? 'size-full' : className,
      )}
    />
  )
  if (!showCheckerboard) return picture
  return (
    <span style={checkerboard} className={cn(className, 'inline-block overflow-clip rounded-md')}>
      {picture}
    </span>
  )
}
