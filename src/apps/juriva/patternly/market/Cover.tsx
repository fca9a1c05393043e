import { FileText } from 'lucide-react'
import { cn } from '#core/ui/cn.ts'

/** The picture on a template's card, or a plain sheet. */
export const Cover = ({ address, className }: { address: string | null; className?: string }) => (
  <span
    className={cn(
      'flex aspect-4/3 items-center justify-center overflow-hidden rounded-md bg-muted text-muted-foreground',
      className,
    )}
  >
    {address ? (
      <img src={address} alt="" loading="lazy" className="size-full object-cover" />
    ) : (
      <FileText aria-hidden className="size-8" />
    )}
  </span>
)
