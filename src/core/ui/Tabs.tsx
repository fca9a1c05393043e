import { Tabs as BaseTabs } from '@base-ui/react/tabs'
import type { ReactNode } from 'react'
import { cn } from './cn.ts'

interface TabsProps<Value extends string> {
  /** What the tabs choose between, for screen readers. */
  label: string
  tabs: { value: Value; label: ReactNode; disabled?: boolean; id?: string }[]
  value?: Value
  defaultValue?: Value
  onValueChange?: (value: Value) => void
  className?: string
  /** Behind the last tab, such as a menu of those that have no room. */
  end?: ReactNode
  /** One `TabPanel` for each tab. */
  children?: ReactNode
}

export function Tabs<Value extends string>({
  label,
  tabs,
  onValueChange,
  defaultValue = tabs[0]?.value,
  className,
  end,
  children,
  ...props
}: TabsProps<Value>) {
  return (
    <BaseTabs.Root
      {...props}
      defaultValue={defaultValue}
      onValueChange={(value) => onValueChange?.(value)}
      className={cn('flex min-h-0 flex-col', className)}
    >
      <div className="flex shrink-0 items-center gap-2 border-b">
        <BaseTabs.List
          aria-label={label}
          className="relative -mb-px flex min-w-0 gap-4 fade-sides overflow-x-auto pb-px [scrollbar-width:none]"
        >
          {tabs.map((tab) => (
            <BaseTabs.Tab
              key={tab.value}
              id={tab.id}
              value={tab.value}
              disabled={tab.disabled}
              className="flex h-9 min-w-6 shrink-0 items-center gap-1.5 whitespace-nowrap rounded-sm text-muted-foreground transition-colors hover:text-foreground focus-visible:-outline-offset-2 data-active:font-medium data-active:text-foreground data-disabled:opacity-50"
            >
              {tab.label}
            </BaseTabs.Tab>
          ))}
          <BaseTabs.Indicator className="absolute bottom-0 left-0 h-0.5 w-(--active-tab-width) translate-x-(--active-tab-left) translate-y-px bg-primary transition-[translate,width] duration-160" />
        </BaseTabs.List>
        {end}
      </div>
      {children}
    </BaseTabs.Root>
  )
}

interface TabPanelProps {
  value: string
  /** What names it where its tab stands in a menu. */
  'aria-labelledby'?: string
  /** -1 where something inside takes the keyboard itself. */
  tabIndex?: number
  className?: string
  children: ReactNode
}

export function TabPanel({ className, ...props }: TabPanelProps) {
  return <BaseTabs.Panel {...props} className={cn('min-h-0 flex-1 pt-4', className)} />
}
