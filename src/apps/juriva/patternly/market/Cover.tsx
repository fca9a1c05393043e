import { pageSettings } from '#core/data/pageSettings.ts'
import { cn } from '#core/ui/cn.ts'

interface CoverProps {
  address: string | null
  className?: string
}

/** The picture of a template, if it lies with us. One from elsewhere would tell its seller who looks through the marketplace. */
export const Cover = ({ address, className }: CoverProps) =>
  address?.startsWith(`${pageSettings().url}/storage/`) ? (
    <img
      src={address}
      alt=""
      loading="lazy"
      className={cn('aspect-4/3 w-full rounded-md bg-muted object-cover', className)}
    />
  ) : null
