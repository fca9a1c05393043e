/*
 * Shows one marketplace item, picked by the id in the address, with its labels, its ItemAction and
 * a set of tabs. ItemPage finds the item and gathers its specifications and use cases first,
 * because these decide which tabs there are. Features and Pictures get the rest of their content
 * themselves from the item, while the other panels draw what they are handed. Only Pictures keeps
 * state of its own, the index of the picture shown, which starts afresh with each item.
 */
import { ArrowLeft, Check, ChevronDown, Clock, Star } from 'lucide-react'
import { useState } from 'react'
import { OwnTitle } from '#core/frame/OwnTitle.tsx'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { TabPanel, Tabs } from '#core/ui/Tabs.tsx'
import { ItemAction } from '../ItemAction.tsx'
import { ItemIcon } from '../ItemIcon.tsx'
import {
  itemCategories,
  itemKinds,
  type MarketplaceItem,
  marketplaceItems,
} from '../marketplaceData.ts'
import {
  type FeatureInfo,
  featureInfoOf,
  figuresOf,
  numberedPages,
  picturesOf,
  specsOf,
} from './itemContent.ts'
import { type UseCase, useCases } from './useCases.ts'

/** What an item of the marketplace does, before anyone opens it. */
export default function ItemPage() {
  const { detail, open } = useFrame()
  // The cards of the marketplace open 'item/' and an id, and that id is compared here as it
  // stands.
  const item = marketplaceItems().find(({ id }) => id === detail)
  // An unknown or missing id ends here, so everything below can rely on an item.
  if (!item) {
    return (
      <EmptyState
        icon={Star}
        title="This is not in the marketplace"
        actionLabel="See what there is"
        onAction={() => open('browse')}
      />
    )
  }
  const { id, name, type, category, isBuiltIn } = item
  // An item may have no entry among the use cases; the empty list lets its length be asked for all
  // the same.
  const [specs, uses] = [specsOf(id), useCases[id] ?? []]
  // Features, Screenshots and Reviews are there for every item, the other two only with something
  // to show. No use cases but one group of specifications gives four tabs. Each value has to match
  // the one of its panel below.
  const tabs = [
    { value: 'features', label: 'Features' },
    ...(uses.length > 0 ? [{ value: 'uses', label: 'Use cases' }] : []),
    ...(specs.length > 0 ? [{ value: 'specs', label: 'Specifications' }] : []),
    { value: 'pictures', label: 'Screenshots' },
    { value: 'ratings', label: 'Reviews' },
  ]
  // The key on Tabs makes React build them anew for another item. Without it, the index of a
  // picture could carry over, and a third picture might be asked of an item that has two.
  return (
    <div className="mx-auto w-full max-w-4xl">
      <OwnTitle>{name}</OwnTitle>
      <Button variant="ghost" size="sm" className="mb-3 -ml-2" onClick={() => open('browse')}>
        <ArrowLeft aria-hidden /> Marketplace
      </Button>
      <header className="mb-6 flex flex-wrap items-center gap-4">
        <ItemIcon item={item} className="size-14" />
        <div className="min-w-40 flex-1">
          <h2 className="font-semibold text-xl">{name}</h2>
          <p className="mt-1 flex flex-wrap gap-1.5">
            <span className={cn('rounded-sm px-1.5 py-0.5 text-xs', itemKinds[type].color)}>
              {itemKinds[type].label}
            </span>
            <span
              className={cn('rounded-sm px-1.5 py-0.5 text-xs', itemCategories[category].color)}
            >
              {itemCategories[category].label}
            </span>
            {isBuiltIn && <Badge tone="outline">Built-in</Badge>}
          </p>
        </div>
        <ItemAction item={item} />
      </header>
      <Tabs key={id} label={`About ${name}`} tabs={tabs} defaultValue="features">
        <TabPanel value="features" className="pt-5">
          <Features item={item} />
        </TabPanel>
        <TabPanel value="pictures" className="pt-5">
          <Pictures item={item} />
        </TabPanel>
        <TabPanel value="specs" className="pt-5">
          <Specs groups={specs} />
        </TabPanel>
        <TabPanel value="uses" className="pt-5">
          <UseCases cases={uses} />
        </TabPanel>
        <TabPanel value="ratings" className="pt-5">
          <EmptyState
            icon={Star}
            title="Ratings & Reviews"
            description="Coming soon. We're working on bringing ratings and reviews to the marketplace."
          />
        </TabPanel>
      </Tabs>
    </div>
  )
}

/**
 * Draws the features in one of three ways: as a notice of what is still to come, as numbered
 * sections that stand open, or as groups that fold.
 */
function Features({ item }: { item: MarketplaceItem }) {
  // An item without an entry shows its description as the tagline. The object made here has no
  // status, highlights or groups, so those parts fall away.
  const info = featureInfoOf(item.id) ?? { tagline: item.description }
  // Leaves before the figures are asked for; the notice has no place for them or for the groups.
  if (info.status === 'coming-soon') return <ComingSoon name={item.name} info={info} />
  // Holds class names for the round number and decides the layout as well: an id with an entry
  // gets numbered sections, one without gets groups that fold.
  const badge = numberedPages[item.id]
  const figures = figuresOf(item.id)
  // Numbers come from the place in the list, so moving a group renumbers the others. In the
  // folding form the browser itself opens and closes the details, and CSS turns the arrow, with no
  // state in React. Titles serve as keys and have to differ within an item.
  return (
    <div className="flex flex-col gap-5">
      <p className="text-base">{info.tagline}</p>
      {figures.length > 0 && (
        <FigureRow>
          {figures.map(({ label, value }) => (
            <Figure key={label} label={label} value={value} />
          ))}
        </FigureRow>
      )}
      {info.highlights && (
        <ul className="grid grid-cols-1 gap-2 sm:grid-cols-2">
          {info.highlights.map((highlight) => (
            <li
              key={highlight}
              className="flex items-center gap-2 rounded-md bg-primary-tint px-3 py-2"
            >
              <Check aria-hidden className="size-4 text-primary" /> {highlight}
            </li>
          ))}
        </ul>
      )}
      {info.featureGroups?.map((group, i) =>
        badge ? (
          <section key={group.title}>
            <h3 className="mb-2 flex items-center gap-2.5 font-semibold text-base">
              <span
                className={cn(
                  'flex size-6 items-center justify-center rounded-full text-xs',
                  badge,
                )}
              >
                {i + 1}
              </span>
              {group.title}
            </h3>
            <FeatureList features={group.features} />
          </section>
        ) : (
          <details key={group.title} className="group rounded-lg border bg-card px-4 py-3">
            <summary className="flex cursor-pointer list-none items-center gap-2 font-medium">
              <span className="flex-1">{group.title}</span>
              <Badge tone="outline">{group.features.length}</Badge>
              <ChevronDown
                aria-hidden
                className="size-4 transition-transform group-open:rotate-180"
              />
            </summary>
            <div className="pt-3">
              <FeatureList features={group.features} />
            </div>
          </details>
        ),
      )}
    </div>
  )
}

/**
 * Both layouts of Features use this list. The text is the key, so one list should not name a
 * feature twice.
 */
const FeatureList = ({ features }: { features: readonly string[] }) => (
  <ul className="flex flex-col gap-1.5">
    {features.map((feature) => (
      <li key={feature} className="flex items-start gap-2">
        <Check aria-hidden className="mt-0.5 size-4 shrink-0 text-primary" /> {feature}
      </li>
    ))}
  </ul>
)

/**
 * The highlights that Features otherwise shows as present stand here as expected. Where there are
 * none, their heading goes too.
 */
const ComingSoon = ({ name, info }: { name: string; info: FeatureInfo }) => (
  <div className="flex flex-col items-center gap-3 py-8 text-center">
    <Clock aria-hidden className="size-8 text-muted-foreground" />
    <Badge tone="warning">Coming Soon</Badge>
    <h3 className="font-semibold text-lg">{name} is under development</h3>
    <p className="text-muted-foreground">{info.tagline}</p>
    {info.highlights && (
      <>
        <p className="mt-3 font-medium">Expected Features</p>
        <ul className="grid grid-cols-1 gap-2 sm:grid-cols-2">
          {info.highlights.map((highlight) => (
            <li key={highlight} className="rounded-md bg-muted px-3 py-2">
              {highlight}
            </li>
          ))}
        </ul>
      </>
    )}
  </div>
)

/**
 * The small pictures choose the large one. Keeping the index lets the picture, its text and the
 * pressed button follow from one number: index 1 shows the second picture as 'Screenshot 2'.
 */
function Pictures({ item }: { item: MarketplaceItem }) {
  const pictures = picturesOf(item)
  const [shown, setShown] = useState(0)
  // The small pictures have an empty alt, because the label of each button already tells which one
  // it shows.
  return (
    <div className="flex flex-col gap-3">
      <img
        src={pictures[shown]}
        alt={`Screenshot ${shown + 1}`}
        className="aspect-video w-full rounded-lg border object-cover"
      />
      <div className="flex gap-2">
        {pictures.map((picture, i) => (
          <button
            key={picture}
            type="button"
            aria-label={`Show screenshot ${i + 1}`}
            aria-pressed={i === shown}
            onClick={() => setShown(i)}
            className={cn(
              'overflow-hidden rounded-md',
              i === shown ? 'ring-2 ring-primary' : 'opacity-60 hover:opacity-100',
            )}
          >
            <img src={picture} alt="" className="h-12 w-20 object-cover" />
          </button>
        ))}
      </div>
    </div>
  )
}

/**
 * The industries may be left out, and the default keeps the check of their length working. The
 * icon is renamed with a capital, since JSX takes a lower-case tag for an HTML element.
 */
const UseCases = ({ cases }: { cases: readonly UseCase[] }) => (
  <div className="grid grid-cols-1 gap-3 sm:grid-cols-2">
    {cases.map(({ icon: Icon, title, description, industries = [] }) => (
      <Card key={title} className="flex items-start gap-3">
        <span className="flex size-8 shrink-0 items-center justify-center rounded-md bg-primary-tint text-primary">
          <Icon aria-hidden className="size-4" />
        </span>
        <div className="min-w-0">
          <h3 className="font-medium">{title}</h3>
          <p className="mt-1 text-muted-foreground">{description}</p>
          {industries.length > 0 && (
            <p className="mt-2 flex flex-wrap gap-1.5">
              {industries.map((industry) => (
                <Badge key={industry} tone="outline">
                  {industry}
                </Badge>
              ))}
            </p>
          )}
        </div>
      </Card>
    ))}
  </div>
)

/**
 * The type comes from specsOf, so a change there shows up here when types are checked. An empty
 * list needs no message, as ItemPage offers no tab for it.
 */
function Specs({ groups }: { groups: ReturnType<typeof specsOf> }) {
  return (
    <div className="flex flex-col gap-4">
      {groups.map(({ category, specs }) => (
        <Card key={category} className="p-0">
          <h3 className="border-b px-4 py-2 font-medium">{category}</h3>
          <dl className="divide-y">
            {specs.map(({ label, value }) => (
              <div key={label} className="flex justify-between gap-4 px-4 py-2">
                <dt className="text-muted-foreground">{label}</dt>
                <dd className="text-right font-medium">{value}</dd>
              </div>
            ))}
          </dl>
        </Card>
      ))}
    </div>
  )
}
