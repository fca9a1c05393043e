import { CircleAlert, CircleCheck, Info, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from './cn.ts'

const tones = {
  info: { icon: Info, ink: 'text-primary', wash: 'bg-primary-tint' },
  success: { icon: CircleCheck, ink: 'text-success', wash: 'bg-success-tint' },
  warning: { icon: TriangleAlert, ink: 'text-warning', wash: 'bg-warning-tint' },
  destructive: { icon: CircleAlert, ink: 'text-destructive', wash: 'bg-destructive-tint' },
}

export type Tone = keyof typeof tones

interface NoticeProps {
  tone?: Tone
  title?: ReactNode
  /** Buttons that answer the notice. */
  actions?: ReactNode
  className?: string
  children?: ReactNode
}

/** A message that stays in its place on the screen, beside what it is about. */
export function Notice({ tone = 'info', title, actions, className, children }: NoticeProps) {
  const { icon: Icon, ink, wash } = tones[tone]
  return (
    <div
      role={tone === 'destructive' ? 'alert' : 'status'}
      className={cn('flex items-start gap-2 rounded-md px-3 py-2 text-sm', wash, className)}
    >
      <Icon aria-hidden className={cn('mt-0.5 size-4 shrink-0', ink)} />
      {/* On a phone, the buttons stand below the words. */}
      <div className="flex min-w-0 flex-1 flex-wrap items-start gap-2">
        <div className="min-w-[min(100%,12rem)] flex-1">
          {title && <p className="font-medium">{title}</p>}
          {children && <div className={cn(title && 'text-muted-foreground')}>{children}</div>}
        </div>
        {actions && <div className="flex flex-wrap items-center gap-2">{actions}</div>}
      </div>
    </div>
  )
}
