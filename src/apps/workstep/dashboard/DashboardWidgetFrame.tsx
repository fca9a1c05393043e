/*
 * Wraps one dashboard widget in a labelled section, and lays a remove button over its corner while
 * the dashboard is edited.
 */
import { X } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'

interface DashboardWidgetFrameProps {
  label: string
  /**
   * Only 'lg' has an effect. Its spans of two and three columns match the dashboard grid's column
   * counts at the same container widths, so both must be changed together.
   */
  size: string
  /** What it holds has a frame already. */
  isFramed?: boolean
  isEditing: boolean
  onRemove: () => void
  children: ReactNode
}

export const DashboardWidgetFrame = ({
  label,
  size,
  isFramed,
  isEditing,
  onRemove,
  children,
}: DashboardWidgetFrameProps) => (
  <section
    aria-label={label}
    className={cn(
      'relative flex min-w-0 animate-appear flex-col rounded-lg',
      !isFramed && 'border bg-card p-4',
      size === 'lg' && '@xl/view:col-span-2 @2xl/view:col-span-3',
      isEditing && 'ring-2 ring-primary',
    )}
  >
    {children}
    {isEditing && (
      <IconButton
        icon={X}
        size="icon-sm"
        label={`Remove ${label}`}
        variant="outline"
        className="absolute top-2 right-2"
        onClick={onRemove}
      />
    )}
  </section>
)
