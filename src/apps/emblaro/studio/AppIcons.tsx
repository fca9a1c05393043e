/*
 * Draws an app's icon, either as its own sign in a chosen style or as the replacement picked for
 * it, and the grid cell around it. The cell goes by the source of the effective icon: 'default'
 * leads to the styled sign, anything else to the replacement, so a style has no effect on a
 * replaced icon. No state is kept here; the selection and what a press does come from the parent.
 */
import { imageAddress } from '#core/apps/imageAddress.ts'
import { OverrideSvgIcon } from '#core/apps/overrideIcons.tsx'
import { sanitizeSvgMarkup } from '#core/apps/sanitizeSvgMarkup.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import type { EffectiveIcon } from './iconOverrides.ts'
import { glyphColor, type IconStyle, iconBackgroundStyle, type StudioApp } from './iconStyles.ts'

interface StyledAppIconProps {
  app: StudioApp
  style: IconStyle
  /** In pixels. */
  size: number
  /**
   * Goes to the outermost element: the ground if the style has one, otherwise the sign itself.
   */
  className?: string
}

/** An app's sign in the chosen look. */
export function StyledAppIcon({ app, style, size, className }: StyledAppIconProps) {
  const { icon: Icon, brandColor, brandBgColor } = app
  const ground = iconBackgroundStyle(style, brandBgColor)
  const sign = (
    <Icon
      aria-hidden
      size={size}
      strokeWidth={style.strokeWidth}
      style={{
        width: size,
        height: size,
        color: glyphColor(style) ?? brandColor,
        opacity: style.opacity,
      }}
      className={ground ? undefined : className}
    />
  )
  if (!ground) return sign
  // The ground is half as large again as the sign: a size of 32 gives a square of 48, so the
  // caller has to leave room for more than `size`.
  return (
    <span
      style={{ ...ground, width: 1.5 * size, height: 1.5 * size }}
      className={cn('grid shrink-0 place-items-center', className)}
    >
      {sign}
    </span>
  )
}

interface OverriddenAppIconProps {
  app: StudioApp
  effectiveIcon: EffectiveIcon
  size: number
  className?: string
}

/** The icon that the workspace has chosen for an app. */
export function OverriddenAppIcon({ app, effectiveIcon, size, className }: OverriddenAppIconProps) {
  const { source, imageUrl, svgCode } = effectiveIcon
  const place = { width: size, height: size }
  // When imageAddress gives nothing for the address, this is falsy, and since the source is
  // 'image' the drawing below is falsy too: the result is null, not the usual sign.
  const picture = source === 'image' && imageAddress(imageUrl)
  if (picture) {
    return (
      <img src={picture} alt={app.name} style={place} className={cn('object-contain', className)} />
    )
  }
  // OverrideSvgIcon gets the sanitized markup, not the stored one. If nothing comes out of the
  // sanitizing, nothing is drawn.
  const drawing = source === 'svg' && sanitizeSvgMarkup(svgCode)
  return drawing ? (
    <span style={place} className={cn('grid shrink-0', className)}>
      <OverrideSvgIcon markup={drawing} className="size-full" />
    </span>
  ) : null
}

interface AppIconCellProps {
  app: StudioApp
  /**
   * The place among the shown cells, which staggers their entrance: index 4 starts after 80 ms
   * when compact and after 100 ms otherwise.
   */
  index: number
  compact: boolean
  isSelected: boolean
  onSelect: () => void
  iconStyle: IconStyle
  effectiveIcon: EffectiveIcon
}

export function AppIconCell({
  app,
  index,
  compact,
  isSelected,
  onSelect,
  iconStyle,
  effectiveIcon,
}: AppIconCellProps) {
  // The size of the sign alone. With a ground it takes up 36 or 48 pixels, and the larger one just
  // fills the h-12 row that holds it.
  const size = compact ? 24 : 32
  const isReplaced = effectiveIcon.source !== 'default'
  return (
    // biome-ignore lint/a11y/useSemanticElements: a cell that is pressed, in a grid of as many columns as fit.
    <button
      type="button"
      role="gridcell"
      aria-label={`${app.name} icon`}
      aria-selected={isSelected}
      onClick={onSelect}
      style={{ animationDelay: `${index * (compact ? 20 : 25)}ms` }}
      className={cn(
        'group relative flex animate-rise flex-col items-center rounded-lg border bg-card hover:bg-muted',
        compact ? 'gap-1 p-2' : 'gap-1.5 p-4',
        isSelected && 'border-warning bg-warning-tint',
      )}
    >
      {isReplaced && (
        <Badge className="absolute top-1.5 right-1.5 border bg-transparent">Custom</Badge>
      )}
      <span
        className={cn(
          'grid h-12 place-items-center transition-transform',
          !compact && 'group-hover:scale-110',
        )}
      >
        {isReplaced ? (
          <OverriddenAppIcon app={app} effectiveIcon={effectiveIcon} size={size} />
        ) : (
          <StyledAppIcon app={app} style={iconStyle} size={size} />
        )}
      </span>
      <span className="w-full truncate text-center text-xs">{app.name}</span>
      {!compact && (
        <>
          <code className="w-full truncate text-center text-2xs text-muted-foreground">
            {app.id}
          </code>
          <span
            aria-hidden
            style={{ background: `color-mix(in srgb, ${app.brandColor} 60%, transparent)` }}
            className="h-1 w-8 rounded-full"
          />
        </>
      )}
    </button>
  )
}
