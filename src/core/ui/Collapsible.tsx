import { Collapsible as BaseCollapsible } from '@base-ui/react/collapsible'
import { ChevronRight } from 'lucide-react'
import type { ReactNode } from 'react'

interface CollapsibleProps {
  title: ReactNode
  /** Buttons at the end of its heading. */
  actions?: ReactNode
  open?: boolean
  defaultOpen?: boolean
  onOpenChange?: (open: boolean) => void
  className?: string
  children: ReactNode
}

export function Collapsible({
  title,
  actions,
  className,
  children,
  onOpenChange,
  ...props
}: CollapsibleProps) {
  return (
    <BaseCollapsible.Root
      {...props}
      onOpenChange={(open) => onOpenChange?.(open)}
      className={className}
    >
      <div className="flex items-start gap-1">
        <BaseCollapsible.Trigger className="group flex min-h-8 w-full min-w-0 items-center gap-1.5 rounded-md text-left font-medium">
          <ChevronRight
            aria-hidden
            className="size-4 shrink-0 text-muted-foreground transition-transform duration-160 group-data-panel-open:rotate-90"
          />
          {title}
        </BaseCollapsible.Trigger>
        {actions}
      </div>
      <BaseCollapsible.Panel className="h-(--collapsible-panel-height) overflow-hidden transition-[height] duration-160 data-ending-style:h-0 data-starting-style:h-0">
        <div className="pt-1 pb-3 pl-5.5">{children}</div>
      </BaseCollapsible.Panel>
    </BaseCollapsible.Root>
  )
}
