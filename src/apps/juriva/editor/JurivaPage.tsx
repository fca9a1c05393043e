import type { PageFrameProps } from '#apps/scrivana/public.ts'
import { cn } from '#core/ui/cn.ts'

const band = 'absolute flex justify-center text-[10px] text-neutral-500'

/** A sheet of paper below the text: white in the dark as well, as what is filed will be. */
export function JurivaPage(props: PageFrameProps) {
  const { pageNumber, totalPages, width, height, margin, isActive, header, footer } = props
  const side = { insetInline: margin, height: margin - 8 }
  return (
    <div
      data-page={pageNumber}
      style={{ width, height }}
      className={cn(
        'relative shrink-0 border bg-card shadow-raised in-[.dark]:bg-neutral-100',
        isActive && 'ring-2 ring-primary/15',
      )}
    >
      {header && (
        <div style={{ ...side, top: 0 }} className={cn(band, 'items-end')}>
          {header}
        </div>
      )}
      <div style={{ ...side, bottom: 0 }} className={cn(band, 'items-start tabular-nums')}>
        {footer ?? `${pageNumber} / ${totalPages}`}
      </div>
    </div>
  )
}
