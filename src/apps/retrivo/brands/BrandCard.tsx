/*
 * Draws one brand as a card and reports what is done with it through callbacks, holding no state
 * of its own. The large button opens the details; the small ones for copying, fetching again and
 * deleting lie beside it in the markup, not inside it, so pressing them doesn't select the card as
 * well. Name, colours and accent come from the helpers in retrivoBrands.ts, which also deal with
 * absent or malformed data. Copying the logo address is exported because the details sheet offers
 * it too.
 */
import { Copy, RefreshCw, Trash2 } from 'lucide-react'
import { motion } from 'motion/react'
import { imageAddress } from '#core/apps/imageAddress.ts'
import { cn } from '#core/ui/cn.ts'
import { copyText } from '#core/ui/copyText.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { accentOf, brandName, colorsOf, type RetrivoBrand } from './retrivoBrands.ts'

interface BrandCardProps {
  brand: RetrivoBrand
  /**
   * Gets the whole row, so the receiver can show its details without looking it up again.
   */
  onSelect: (brand: RetrivoBrand) => void
  /** Nothing for whoever only reads. */
  onRefresh?: (domain: string) => unknown
  /**
   * Takes the row's id, whereas onRefresh takes the domain. Without it the delete button isn't
   * drawn.
   */
  onDelete?: (id: string) => unknown
  /**
   * Disables the refresh button and spins its icon, so the same card can't start a second fetch
   * meanwhile.
   */
  isRefreshing: boolean
}

/**
 * Copies the address as it is stored, not the one imageAddress makes for display. Without a logo
 * it does nothing and shows no message, so callers needn't check first; the card's copy button
 * relies on that.
 */
export async function copyLogoUrl({ logo_url }: RetrivoBrand): Promise<void> {
  if (!logo_url) return
  await copyText(logo_url, 'Logo URL copied!')
}

export function BrandCard({ brand, onSelect, onRefresh, onDelete, isRefreshing }: BrandCardProps) {
  const { id, domain } = brand
  // Falls back to the domain when there is no name, so the placeholder letter for a nameless
  // "acme.com" is "A".
  const name = brandName(brand)
  const colors = colorsOf(brand)
  // Decides what fills the top of the card: a picture if there is an address, otherwise the first
  // letter of the name.
  const logo = imageAddress(brand.logo_url)
  return (
    <motion.article
      // Each value that changes is named: one that isn't would be measured, for hundreds of cards.
      initial={{ opacity: 0, y: 20, scale: 1 }}
      animate={{ opacity: 1, y: 0, scale: 1 }}
      exit={{ opacity: 0, scale: 0.95 }}
      whileHover={{ y: -2 }}
      className="group relative overflow-hidden rounded-lg border bg-card [contain-intrinsic-size:auto_9.5rem] [content-visibility:auto]"
    >
      <button
        type="button"
        aria-label={`Details of ${name}`}
        onClick={() => onSelect(brand)}
        className="block w-full text-left -outline-offset-2"
      >
        <span className="grid h-20 place-items-center bg-muted">
          {logo ? (
            <img
              key={logo}
              src={logo}
              alt=""
              referrerPolicy="no-referrer"
              onError={(event) => {
                // Set on the element itself, outside React's knowledge, so a picture that fails to
                // load leaves the plain background. The key on the img makes a changed address
                // mount a new element, which starts visible again.
                event.currentTarget.hidden = true
              }}
              className="max-h-14 max-w-4/5 object-contain"
            />
          ) : (
            <span className="font-semibold text-2xl text-muted-foreground">
              {name.charAt(0).toUpperCase()}
            </span>
          )}
        </span>
        <span className="block p-3">
          <span className="block truncate font-semibold">{name}</span>
          <span className="block truncate text-muted-foreground text-xs">{domain}</span>
          {colors.length > 0 && (
            <span className="mt-2 flex gap-1">
              {colors.slice(0, 5).map(({ hex, type }) => (
                <span
                  key={hex + type}
                  title={hex}
                  style={{ background: hex }}
                  className="size-4 rounded-full border border-foreground/10"
                />
              ))}
            </span>
          )}
        </span>
      </button>
      <div className="absolute top-1.5 right-1.5 flex rounded-md bg-card/90 not-group-hover:out-of-sight">
        <IconButton
          icon={Copy}
          label="Copy logo URL"
          size="icon-sm"
          onClick={() => copyLogoUrl(brand)}
        />
        {onRefresh && (
          <IconButton
            icon={RefreshCw}
            label="Re-fetch"
            size="icon-sm"
            disabled={isRefreshing}
            className={cn(isRefreshing && '[&_svg]:animate-spin')}
            onClick={() => void onRefresh(domain)}
          />
        )}
        {onDelete && (
          <IconButton
            icon={Trash2}
            label="Remove"
            size="icon-sm"
            className="text-destructive"
            onClick={() => onDelete(id)}
          />
        )}
      </div>
      {colors.length > 0 && (
        <span
          aria-hidden
          style={{ background: accentOf(colors) }}
          className="absolute inset-x-0 bottom-0 h-0.5 opacity-0 transition-opacity group-hover:opacity-100"
        />
      )}
    </motion.article>
  )
}
