import { Building2 } from 'lucide-react'
import type { ReactNode } from 'react'
import { brandGradient } from './brand.ts'
import { safeUrl } from './safeUrl.ts'

interface PortalHeroProps {
  logoUrl?: string | null
  title: string
  subtitle?: string
  color?: string | null
  actions?: ReactNode
  /** `HeroStat`s. */
  children?: ReactNode
}

/** Whose page this is, and the figures that people came for. */
export function PortalHero({
  logoUrl,
  title,
  subtitle,
  color,
  actions,
  children,
}: PortalHeroProps) {
  const logo = safeUrl(logoUrl)
  return (
    <header
      className="relative overflow-hidden rounded-2xl p-5 text-white shadow-raised"
      style={{ background: brandGradient(color) }}
    >
      {/* Bright brand colours would swallow white text. */}
      <div aria-hidden className="absolute inset-0 bg-black/30" />
      <div
        aria-hidden
        className="absolute inset-0 bg-[radial-gradient(circle_at_top_left,rgb(255_255_255/0.22),transparent_55%)]"
      />
      <div className="relative flex items-center gap-3">
        <span className="grid size-14 shrink-0 place-items-center overflow-hidden rounded-xl bg-white/20">
          {logo ? (
            <img src={logo} alt="" className="size-full object-cover" />
          ) : (
            <Building2 aria-hidden className="size-6" />
          )}
        </span>
        <div className="min-w-0 flex-1">
          <h1 dir="auto" className="wrap-anywhere text-balance font-semibold text-xl leading-6">
            {title}
          </h1>
          {subtitle && (
            <p dir="auto" className="wrap-anywhere mt-0.5 text-pretty text-base text-white/90">
              {subtitle}
            </p>
          )}
        </div>
        {actions}
      </div>
      {children && <dl className="relative mt-5 flex flex-wrap gap-x-8 gap-y-4">{children}</dl>}
    </header>
  )
}

interface HeroStatProps {
  label: string
  value: string
  hint?: string
  /** The one figure that is read first. */
  large?: boolean
}

export function HeroStat({ label, value, hint, large }: HeroStatProps) {
  return (
    <div className={large ? 'basis-full' : undefined}>
      <dt className="font-medium text-white/90 text-xs uppercase tracking-wide">{label}</dt>
      <dd>
        <span
          className={`block font-semibold tabular-nums tracking-tight ${large ? 'text-[2.5rem] leading-12' : 'text-xl'}`}
        >
          {value}
        </span>
        {hint && <span className="block text-sm text-white/90">{hint}</span>}
      </dd>
    </div>
  )
}
