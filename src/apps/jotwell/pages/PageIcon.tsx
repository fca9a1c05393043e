import { FileText } from 'lucide-react'
import { IconDisplay } from '#core/icons/IconDisplay.tsx'
import { cn } from '#core/ui/cn.ts'

interface PageIconProps {
  icon: string | null | undefined
  className?: string
}

/** A page's emoji or line icon, or a plain page. */
export const PageIcon = ({ icon, className }: PageIconProps) =>
  icon ? (
    <IconDisplay icon={icon} className={className} />
  ) : (
    <FileText aria-hidden className={cn('size-4 shrink-0 text-muted-foreground', className)} />
  )
