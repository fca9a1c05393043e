import { Tabs } from '@base-ui/react/tabs'
import { PendingCount } from './PendingCount.tsx'

interface SubTabBarProps {
  subTabs: readonly { slug: string; label: string }[]
  activeSlug: string | undefined
  onSelect: (slug: string) => void
  /** Told when somebody is about to choose a tab, so that its code can be there by then. */
  onNear?: (slug: string) => void
  /** Other words for a tab, by its slug: what a region calls it. */
  labelOverrides?: Record<string, string>
  /** How many things wait behind a tab, by its slug. */
  badges?: Record<string, number>
}

/** The parts of a view, one press apart. With a single part it shows nothing. */
export function SubTabBar({
  subTabs,
  activeSlug,
  onSelect,
  onNear,
  labelOverrides = {},
  badges = {},
}: SubTabBarProps) {
  if (subTabs.length <= 1) return null
  return (
    <Tabs.Root value={activeSlug ?? null} className="min-w-0 max-w-full">
      <Tabs.List
        aria-label="Section"
        className="flex h-8 w-fit max-w-full items-center gap-0.5 fade-sides overflow-x-auto rounded-md bg-accent p-0.5 [scrollbar-width:none]"
      >
        {subTabs.map(({ slug, label }) => (
          <Tabs.Tab
            key={slug}
            value={slug}
            onClick={() => onSelect(slug)}
            onPointerEnter={() => onNear?.(slug)}
            className="flex h-full items-center gap-1.5 whitespace-nowrap rounded-[5px] px-2.5 text-muted-foreground transition-colors hover:text-foreground data-active:bg-card data-active:font-medium data-active:text-foreground data-active:shadow-raised dark:data-active:bg-input/60"
          >
            {labelOverrides[slug] ?? label}
            <PendingCount count={badges[slug] ?? 0} />
          </Tabs.Tab>
        ))}
      </Tabs.List>
    </Tabs.Root>
  )
}
