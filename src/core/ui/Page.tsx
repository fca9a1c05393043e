import { type ComponentProps, createContext, type ReactNode, use } from 'react'
import { cn } from './cn.ts'

/** What the title bar calls the screen. */
export const ShownTitleContext = createContext<string | undefined>(undefined)

/**
 * A screen's scrolling area, with its margins: a view leaves both to it. A table that should fill the rest of it
 * takes `min-h-0 flex-1`.
 */
export function Page({ className, ...props }: ComponentProps<'div'>) {
  return (
    <div
      {...props}
      data-page
      className={cn(
        'flex h-full min-h-0 flex-col gap-5 overflow-y-auto pt-4 pr-3.5 pb-6 pl-6 [scrollbar-gutter:stable]',
        className,
      )}
    />
  )
}

interface PageHeaderProps {
  /** Shown unless the title bar says the same. */
  title: ReactNode
  description?: ReactNode
  /** Beside the title: a badge, a count. */
  aside?: ReactNode
  /** At the right end, the most important one last. */
  actions?: ReactNode
}

export function PageHeader({ title, description, aside, actions }: PageHeaderProps) {
  const isSaid = use(ShownTitleContext) === title
  return (
    <header
      className={cn(
        'flex shrink-0 flex-wrap justify-between gap-x-6 gap-y-3',
        isSaid ? 'min-h-8 items-center' : 'items-start',
      )}
    >
      <div className="min-w-0">
        {(!isSaid || aside) && (
          <div className="flex min-h-8 items-center gap-2.5">
            {!isSaid && <h1 className="truncate font-semibold text-xl tracking-tight">{title}</h1>}
            {aside}
          </div>
        )}
        {description && <p className="text-muted-foreground">{description}</p>}
      </div>
      {actions && <div className="flex shrink-0 items-center gap-2">{actions}</div>}
    </header>
  )
}

/**
 * Search, filters and ways to see, above what they act on. `ml-auto` moves one to the right end. In a
 * small window the search and what is said there grow narrow before the buttons go to a line of their own.
 */
export function Toolbar({ className, ...props }: ComponentProps<'div'>) {
  return (
    <div
      {...props}
      className={cn(
        'flex shrink-0 flex-wrap items-center gap-2 [&>.w-64:has(>input[type=search])]:w-auto [&>.w-64:has(>input[type=search])]:max-w-64 [&>.w-64:has(>input[type=search])]:flex-[1_1_9rem] max-sm:[&>.w-64:has(>input[type=search])]:max-w-none max-sm:[&>.w-64:has(>input[type=search])]:flex-[1_1_100%] [&>p]:min-w-0 [&>p]:flex-[1_1_12rem]',
        className,
      )}
    />
  )
}

interface SectionProps {
  title: ReactNode
  description?: ReactNode
  actions?: ReactNode
  className?: string
  children: ReactNode
}

export function Section({ title, description, actions, className, children }: SectionProps) {
  return (
    <section className={cn('flex flex-col gap-3', className)}>
      <div
        className={cn('flex flex-wrap gap-x-4 gap-y-2', description ? 'items-end' : 'items-center')}
      >
        <div className={cn('min-w-0 flex-1', description ? 'basis-56' : 'basis-40')}>
          <h2 className="font-semibold text-base">{title}</h2>
          {description && <p className="text-muted-foreground">{description}</p>}
        </div>
        {actions && <div className="flex max-w-full flex-wrap items-center gap-2">{actions}</div>}
      </div>
      {children}
    </section>
  )
}
