/*
 * Shows one icon large, with its name to copy, a star, its variants and similar icons. The two
 * lists come from one query keyed by the icon. Clicking an icon in them calls back to the owner,
 * which is expected to pass the new name in again; nothing about the shown icon is held here.
 */
import { useQuery } from '@tanstack/react-query'
import { ArrowLeft, Copy, Star } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { copyText } from '#core/ui/copyText.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { CollectionIcon } from './CollectionIcon.tsx'
import { loadDrawing, readIconNames } from './catalogue.ts'
import { moveInGrid } from './gridKeys.ts'
import { IconGridButton } from './iconCells.tsx'
import { findSimilarIcons, getIconVariants, splitIconName } from './iconNames.ts'
import { useIconPreferences } from './iconPreferences.ts'

/** The variants that the collection has drawn, and its icons of a similar meaning. */
const kinOf = (icon: string) => ({
  queryKey: ['icon-kin', icon],
  staleTime: Infinity,
  // Possible variants are worked out from the name, and those without a drawing are dropped. If
  // one of the loads rejects, the whole query fails and neither list appears.
  queryFn: async () => {
    const { variants } = getIconVariants(icon)
    // The variants load side by side, and Promise.all keeps their order, so the filter below can
    // match by position. Of three variants where the second has no drawing, the first and third
    // remain.
    const drawn = await Promise.all(variants.map((variant) => loadDrawing(variant.icon)))
    // Similar icons are sought within the icon's own collection. One that isn't in the map gives
    // an empty list and not an error.
    const names = (await readIconNames()).get(splitIconName(icon)[0]) ?? []
    return {
      variants: variants.filter((_, at) => drawn[at]),
      similar: findSimilarIcons(icon, names),
    }
  },
})

interface IconDetailsProps {
  icon: string
  /** Shows another icon's details. */
  onPreview: (icon: string) => void
  /**
   * Without this the details are for looking only, and the button to use the icon is left out.
   */
  onChoose?: (icon: string) => void
  /**
   * Without this there is no arrow back.
   */
  onBack?: () => void
  className?: string
}

/** One icon by itself: its variants, what looks alike, and a star to find it again. */
export function IconDetails({ icon, onPreview, onChoose, onBack, className }: IconDetailsProps) {
  // Undefined until both lists are ready. The name, the star and the large drawing don't wait for
  // it.
  const { data } = useQuery(kinOf(icon))
  const { isFavorite, toggleFavorite } = useIconPreferences()
  const isLiked = isFavorite(icon)
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys are those of the buttons in it.
    <div onKeyDown={moveInGrid} className={cn('flex flex-col gap-3', className)}>
      <div className="flex items-center gap-2">
        {onBack && <IconButton icon={ArrowLeft} label="Back" size="icon-sm" onClick={onBack} />}
        <code className="min-w-0 flex-1 truncate text-xs">{icon}</code>
        <IconButton
          icon={Copy}
          label="Copy name"
          size="icon-sm"
          onClick={async () => {
            await copyText(icon, 'Name copied')
          }}
        />
        <IconButton
          icon={Star}
          label={isLiked ? 'Remove from favourites' : 'Add to favourites'}
          size="icon-sm"
          aria-pressed={isLiked}
          className={isLiked ? '[&_svg]:fill-current' : undefined}
          onClick={() => toggleFavorite(icon)}
        />
      </div>
      <div className="grid place-items-center rounded-md bg-muted py-6">
        <CollectionIcon name={icon} className="size-16" />
      </div>
      {data && data.variants.length > 0 && (
        <section>
          <h3 className="mb-1 text-muted-foreground text-xs">Variants</h3>
          <div className="flex gap-1">
            {data.variants.map((variant) => (
              <IconGridButton
                key={variant.icon}
                icon={variant.icon}
                title={variant.name}
                isFocused={variant.icon === icon}
                onClick={() => onPreview(variant.icon)}
              />
            ))}
          </div>
        </section>
      )}
      {data && data.similar.length > 0 && (
        <section>
          <h3 className="mb-1 text-muted-foreground text-xs">Similar</h3>
          <div className="flex flex-wrap gap-1">
            {data.similar.map((other) => (
              <IconGridButton key={other} icon={other} onClick={() => onPreview(other)} />
            ))}
          </div>
        </section>
      )}
      {onChoose && <Button onClick={() => onChoose(icon)}>Use this icon</Button>}
    </div>
  )
}
