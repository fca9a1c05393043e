/*
 * Shows the marketplace items under two rows of filters and a search field. Items that are not
 * disabled are narrowed by kind, category and word, then split into one Section per category,
 * whose cards lead to the item's page or offer its ItemAction. Filters and word are state of
 * Marketplace, while Choice only draws a button and passes on the click. What is installed stands
 * in a strip above the results, whatever the filters say.
 */
import { PackageSearch, Settings2 } from 'lucide-react'
import { motion } from 'motion/react'
import { useDeferredValue, useRef, useState } from 'react'
import { useNavigate } from 'react-router'
import { useDisabledPlugins, useMarketplaceState } from '#core/apps/addIns.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import { matchesSearch } from '#lib/text.ts'
import { ItemAction } from '../ItemAction.tsx'
import { ItemIcon } from '../ItemIcon.tsx'
import {
  categoryTabs,
  type ItemCategory,
  type ItemKind,
  itemCategories,
  itemKinds,
  type MarketplaceItem,
  marketplaceItems,
} from '../marketplaceData.ts'

/**
 * Object.keys gives plain strings, hence the cast. The buttons follow the order in which itemKinds
 * lists its kinds.
 */
const kinds = Object.keys(itemKinds) as ItemKind[]

/** Everything that the suite can do, to be found by kind, by purpose or by a word. */
export default function Marketplace() {
  const [type, setType] = useState<ItemKind | 'all'>('all')
  const [category, setCategory] = useState<ItemCategory | 'all'>('all')
  const [search, setSearch] = useState('')
  const { installed } = useMarketplaceState()
  const disabled = useDisabledPlugins()
  const field = useRef<HTMLInputElement>(null)

  // Disabled items drop out first, so neither the results nor the installed strip shows them. The
  // strip is filled from this list and not from the filtered one, which keeps it steady while
  // somebody searches.
  const all = marketplaceItems().filter(({ id }) => !disabled.includes(id))
  // The field shows each letter at once, while the list may lag behind with the previous word, so
  // that typing stays quick.
  const word = useDeferredValue(search)
  // An item has to pass all three tests. The word is also looked for in the labels of kind and
  // category, so the name of a category can find items whose own text doesn't mention it.
  const found = all.filter(
    (item) =>
      (type === 'all' || item.type === type) &&
      (category === 'all' || item.category === category) &&
      matchesSearch(word, [
        item.name,
        item.description,
        itemKinds[item.type].label,
        itemCategories[item.category].label,
      ]),
  )
  // Sections come in the order of itemCategories, not of the items. A category without hits adds
  // an empty list and so vanishes: three hits in two categories give two sections, and no hits
  // give none, which brings up the empty state.
  const sections = (Object.keys(itemCategories) as ItemCategory[]).flatMap((id) => {
    const items = found.filter((item) => item.category === id)
    return items.length > 0 ? [{ id, items }] : []
  })

  return (
    <div className="h-full overflow-y-auto">
      <div className="flex flex-wrap justify-center gap-1 px-6 pt-6 pb-3">
        {(['all', ...kinds] as const).map((id) => {
          // 'all' is no key of itemKinds, so its button borrows the icon of 'agent'.
          const Icon = itemKinds[id === 'all' ? 'agent' : id].lineIcon
          return (
            <Choice key={id} group="kind" isChosen={type === id} onClick={() => setType(id)}>
              <Icon aria-hidden className="size-4" />
              {id === 'all' ? 'All' : itemKinds[id].pluralLabel}
            </Choice>
          )
        })}
      </div>
      <div className="sticky top-0 z-10 flex flex-col items-center gap-3 border-b bg-background/90 px-6 py-3 backdrop-blur">
        <SearchField
          ref={field}
          label="Search apps, add-ins, templates..."
          value={search}
          onValueChange={setSearch}
          className="w-full max-w-[42rem]"
        />
        <div className="flex flex-wrap justify-center gap-1">
          {categoryTabs.map(({ id, label }) => (
            <Choice
              key={id}
              group="category"
              isChosen={category === id}
              onClick={() => setCategory(id)}
            >
              {label}
            </Choice>
          ))}
        </div>
      </div>
      <div className="mx-auto flex max-w-6xl flex-col gap-8 px-6 py-6">
        <InstalledStrip items={all.filter(({ id }) => installed.includes(id))} />
        {sections.length === 0 && (
          <EmptyState
            icon={PackageSearch}
            title="Nothing found"
            description="Try another word, or lift a filter."
            actionLabel="Show everything"
            onAction={() => {
              // All three go back together, since any one of them left as it was could still hide
              // items.
              setSearch('')
              setType('all')
              setCategory('all')
            }}
          />
        )}
        {sections.map(({ id, items }) => (
          <Section key={id} category={id} items={items} />
        ))}
      </div>
    </div>
  )
}

interface ChoiceProps {
  /** Of several choices, one capsule moves from one to the next. */
  group: string
  /**
   * Screen readers are told as well, through aria-pressed.
   */
  isChosen: boolean
  onClick: () => void
  children: React.ReactNode
}

/**
 * Only the chosen button draws the capsule. Its layoutId is the same throughout a group, so motion
 * slides it from the old button to the new one; kinds and categories have different groups, which
 * keeps the two capsules apart. The label is positioned too and comes later in the markup, so it
 * stays above the tint.
 */
const Choice = ({ group, isChosen, onClick, children }: ChoiceProps) => (
  <button
    type="button"
    aria-pressed={isChosen}
    onClick={onClick}
    className={cn(
      'relative rounded-full px-3 py-1 text-muted-foreground hover:text-foreground',
      isChosen && 'text-primary hover:text-primary',
    )}
  >
    {isChosen && (
      <motion.span
        layoutId={`bazaro-${group}`}
        transition={{ type: 'spring', bounce: 0.15, duration: 0.5 }}
        className="absolute inset-0 rounded-full bg-primary/10 ring-1 ring-primary/15"
      />
    )}
    <span className="relative flex items-center gap-1.5">{children}</span>
  </button>
)

/**
 * Installed items as shortcuts into their apps. A click navigates only where the item has a route.
 */
function InstalledStrip({ items }: { items: readonly MarketplaceItem[] }) {
  const navigate = useNavigate()
  // Without items, heading and Manage button go too. The check stands after useNavigate because
  // hooks have to run on every render.
  if (items.length === 0) return null
  return (
    <section aria-label="Installed">
      <div className="mb-2 flex items-center justify-between">
        <h2 className="font-semibold text-base">Installed ({items.length})</h2>
        <Button variant="ghost" size="sm" onClick={() => navigate('/manage-addins')}>
          <Settings2 aria-hidden /> Manage
        </Button>
      </div>
      <div className="flex gap-2 overflow-x-auto pb-2">
        {items.map((item) => (
          <Tooltip
            key={item.id}
            side="bottom"
            content={`${item.name} · ${itemKinds[item.type].label}`}
          >
            <button
              type="button"
              onClick={() => item.appRoute && navigate(item.appRoute)}
              className="flex shrink-0 items-center gap-2 rounded-md border bg-card px-3 py-1.5 hover:bg-accent"
            >
              <ItemIcon item={item} className="size-5" />
              <span className="whitespace-nowrap">{item.name}</span>
              {item.isBuiltIn && <Badge tone="outline">Built-in</Badge>}
            </button>
          </Tooltip>
        ))}
      </div>
    </section>
  )
}

/**
 * One category with its number of hits and its cards. The text of a card is a button, and
 * ItemAction stands beside it, not inside, since a button may not hold another.
 */
function Section({ category, items }: { category: ItemCategory; items: MarketplaceItem[] }) {
  // ItemPage finds the item again by the id that is put after 'item/' here.
  const { open } = useFrame()
  const { label, color, lineIcon: Icon } = itemCategories[category]
  return (
    <section aria-label={label}>
      <div className="mb-3 flex items-center gap-2.5">
        <span className={cn('flex size-7 items-center justify-center rounded-md', color)}>
          <Icon aria-hidden className="size-4" />
        </span>
        <h2 className="font-semibold text-base">{label}</h2>
        <Badge>{items.length}</Badge>
        <span aria-hidden className="h-px flex-1 bg-linear-to-r from-border to-transparent" />
      </div>
      <div className="grid grid-cols-1 gap-3 @lg/view:grid-cols-2 @2xl/view:grid-cols-3">
        {items.map((item) => (
          <Card key={item.id} className="flex flex-col gap-3">
            <button
              type="button"
              onClick={() => open(`item/${item.id}`)}
              className="flex flex-1 items-start gap-3 rounded-md text-left"
            >
              <ItemIcon item={item} className="size-9" />
              <span className="min-w-0 flex-1">
                <span className="block truncate font-medium">{item.name}</span>
                <span className="line-clamp-2 text-muted-foreground">{item.description}</span>
              </span>
            </button>
            <div className="flex items-center justify-between gap-2">
              <span className={cn('rounded-sm px-1.5 py-0.5 text-xs', itemKinds[item.type].color)}>
                {itemKinds[item.type].label}
              </span>
              <ItemAction item={item} />
            </div>
          </Card>
        ))}
      </div>
    </section>
  )
}
