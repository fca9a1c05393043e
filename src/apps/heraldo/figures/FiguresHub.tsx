/*
 * Builds a searchable index of the figure views from the app's own navigation, so a tab added
 * there turns up here without a second list. Navigation entries become sections and their tabs
 * become links. The key and tab key joined by a slash identify a place, and that one string serves
 * as the link target, the key of its description and the key of its chief figure.
 */
import { SearchX } from 'lucide-react'
import { useState } from 'react'
import { Link } from 'react-router'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Section, Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { matchesSearch } from '#lib/text.ts'
import { views } from '../views.ts'
import { useChiefFigures } from './chiefFigures.ts'
import { describe, figurePlaces } from './places.ts'

/** Every view of what was sent, with the one figure that matters most in it. */
export default function FiguresHub() {
  const [search, setSearch] = useState('')
  // Looked up by place, such as key/tab. A place without a figure yet keeps its link and
  // description and just leaves the figure out.
  const figures = useChiefFigures()
  // The group is found by its label, so figurePlaces.label has to equal a label in views;
  // otherwise the list is empty and the "no figure" hint shows. Views without tabs, or with no tab
  // that matches the search, are dropped together with their heading.
  const groups = (views.find(({ label }) => label === figurePlaces.label)?.views ?? [])
    .map(({ key, label: group, icon, tabs = [] }) => ({
      group,
      icon,
      places: tabs
        .map((tab) => ({
          place: `${key}/${tab.key}`,
          label: tab.label,
          preload: tab.screen.preload,
        }))
        .filter(({ place, label }) => matchesSearch(search, [group, label, describe(place)])),
    }))
    .filter(({ places }) => places.length > 0)
  return (
    <>
      <Toolbar>
        <SearchField label="Search figures" value={search} onValueChange={setSearch} />
      </Toolbar>
      {groups.length === 0 && (
        <EmptyState icon={SearchX} title="No figure of this name" description="Try another word." />
      )}
      {groups.map(({ group, icon: Icon, places }) => (
        <Section key={group} title={group}>
          <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,15rem),1fr))] gap-2">
            {places.map(({ place, label, preload }) => (
              <li key={place}>
                <Link
                  to={`/heraldo/${place}`}
                  onPointerEnter={() => void preload?.()}
                  className="flex h-full gap-3 rounded-lg border bg-card p-3 transition-colors hover:border-input/60 hover:bg-muted"
                >
                  <Icon aria-hidden className="mt-0.5 size-4 shrink-0 text-primary" />
                  <span className="min-w-0">
                    <span className="block truncate font-medium">{label}</span>
                    <span className="block text-muted-foreground text-xs">{describe(place)}</span>
                    {figures[place] && (
                      <span className="mt-1 block truncate font-semibold tabular-nums">
                        {figures[place]}
                      </span>
                    )}
                  </span>
                </Link>
              </li>
            ))}
          </ul>
        </Section>
      ))}
    </>
  )
}
