/*
 * Draws one brand as a button with its current logo, and opens the picker for it. The workspace's
 * override goes before the logo from the list, and a dot tells which of the two is in use. When
 * there is no address, or its picture fails to load, the first three letters of the name stand in,
 * such as NOT for Notion.
 */
import { useState } from 'react'
import { imageAddress } from '#core/apps/imageAddress.ts'
import { isKnownLogo, localBrandLogos } from '#core/apps/providers/localBrandLogos.ts'
import { cn } from '#core/ui/cn.ts'
import { Checkerboard } from '../parts/Checkerboard.tsx'
import { BrandLogoPicker } from './BrandLogoPicker.tsx'
import type { BrandListEntry } from './brandList.ts'
import type { BrandLogoOverride, LogoChoice } from './brandLogos.ts'

interface BrandLogoTileProps {
  brand: BrandListEntry
  override: BrandLogoOverride | undefined
  onSave: (choice: LogoChoice) => Promise<unknown>
  onRemove: (brandName: string) => Promise<unknown>
}

export function BrandLogoTile({ brand, override, onSave, onRemove }: BrandLogoTileProps) {
  // The picker is mounted just while this is true. So a closed tile looks up no website icons, and
  // each opening starts with empty lists.
  const [isOpen, setOpen] = useState(false)
  // Holds the address that failed instead of a flag, so that a newly chosen logo has a different
  // address and is tried at once.
  const [failed, setFailed] = useState<string>()
  // An override whose address can't be resolved gives an empty string, and so the letters, not the
  // brand's default logo.
  const url = override ? (imageAddress(override.selected_url) ?? '') : brand.logoUrl
  return (
    <>
      <button
        type="button"
        title={`${brand.name} — click to change logo`}
        onClick={() => setOpen(true)}
        className="relative flex flex-col items-center gap-1.5 rounded-lg border bg-card p-2.5 hover:bg-muted"
      >
        <span
          role="img"
          aria-label={override ? 'Custom override saved' : 'Using default logo'}
          title={override ? 'Custom override saved' : 'Using default logo'}
          className={cn(
            'absolute top-2 right-2 size-2 rounded-full',
            override ? 'bg-success' : 'bg-primary',
          )}
        />
        <Checkerboard size={8} className="size-16 rounded-md">
          {url && failed !== url ? (
            <img
              src={url}
              alt=""
              loading="lazy"
              onError={() => setFailed(url)}
              className={cn(
                'max-h-12 max-w-12 object-contain',
                isKnownLogo(brand.name, url) &&
                  localBrandLogos[brand.name]?.invertInDark &&
                  'dark:invert',
              )}
            />
          ) : (
            <span className="font-semibold text-muted-foreground">
              {brand.name.slice(0, 3).toUpperCase()}
            </span>
          )}
        </Checkerboard>
        <span className="w-full truncate text-center text-xs">{brand.name}</span>
      </button>
      {isOpen && (
        <BrandLogoPicker
          open
          onOpenChange={setOpen}
          brand={brand}
          currentUrl={url}
          override={override}
          onSave={onSave}
          onRemove={onRemove}
        />
      )}
    </>
  )
}
