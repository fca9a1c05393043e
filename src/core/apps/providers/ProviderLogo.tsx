import { useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { imageAddress } from '../imageAddress.ts'
import { type AddressMap, useBrandIconMap, useBrandLogoOverrideMap } from './brandMaps.ts'
import { competitorDomains } from './competitorDomains.ts'
import { isKnownLogo, localBrandLogos, localLogoFiles } from './localBrandLogos.ts'
import { faviconOf } from './logoAddresses.ts'

const sizes = {
  sm: { box: 'size-4', text: 'text-[0.625rem]' },
  md: { box: 'size-5', text: 'text-xs' },
  lg: { box: 'size-6', text: 'text-base' },
}

/** The first logo there is for a provider: ours, the workspace's, a fetched one, the known one, its site's. */
export function chooseLogo(
  provider: string,
  chosen: AddressMap,
  fetched: AddressMap | undefined,
): string | undefined {
  const known = localBrandLogos[provider]
  const domain = competitorDomains[provider]
  return (
    localLogoFiles[provider] ??
    (known?.skipOverride ? undefined : imageAddress(chosen.get(provider))) ??
    (known && !known.skipRetrivo ? imageAddress(fetched?.get(known.domain)) : undefined) ??
    known?.logo ??
    (domain && faviconOf(domain))
  )
}

interface ProviderLogoProps {
  /** The display name, such as "OpenAI". */
  provider: string
  size?: keyof typeof sizes
  showName?: boolean
  className?: string
}

/** An outside service with its logo, or with its name alone when there is none to show. */
export function ProviderLogo({
  provider,
  size = 'md',
  showName = true,
  className,
}: ProviderLogoProps) {
  /** The one that comes next, such as the workspace's own, may well be there. */
  const [failed, setFailed] = useState<string>()
  const logo = chooseLogo(provider, useBrandLogoOverrideMap(), useBrandIconMap())
  const known = localBrandLogos[provider]
  const { name, color } = known ?? { name: provider, color: 'text-muted-foreground' }
  // What the workspace chose in its place has colours of its own.
  const { darkBg, invertInDark, invertInLight } = (isKnownLogo(provider, logo) && known) || {}
  const { box, text } = sizes[size]
  const nameClass = cn('font-medium', text, color)

  if (!logo || logo === failed) return <span className={cn(nameClass, className)}>{name}</span>
  return (
    <span className={cn('inline-flex items-center gap-1.5', className)}>
      <span
        className={cn('shrink-0 overflow-hidden rounded-sm', box, darkBg && 'bg-neutral-950 p-0.5')}
      >
        <img
          src={logo}
          alt={name}
          onError={() => setFailed(logo)}
          className={cn(
            'size-full object-contain',
            invertInLight && 'invert dark:invert-0',
            invertInDark && 'dark:invert',
          )}
        />
      </span>
      {showName && <span className={nameClass}>{name}</span>}
    </span>
  )
}
