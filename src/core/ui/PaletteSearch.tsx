import { Command as Palette } from 'cmdk'
import { Search } from 'lucide-react'
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { matchesSearch } from '#lib/text.ts'
import { type Command, offeredCommands, runCommand } from './commands.ts'
import { type Found, offeredFinders } from './finders.ts'
import { Kbd } from './Kbd.tsx'
import { writeShortDate, writeShortDay } from './notation.ts'
import { isNear, PaletteFilters, type Range, RecentSearches } from './PaletteFilters.tsx'
import { forgetSearches, keepSearch, recentSearches } from './recentSearches.ts'
import { useEarlyEnter } from './useEarlyEnter.ts'
import { useSettled } from './useSettled.ts'

const screenActions = 'Actions'
const groupClass =
  '[&_[cmdk-group-heading]]:px-2 [&_[cmdk-group-heading]]:pt-2 [&_[cmdk-group-heading]]:pb-1 [&_[cmdk-group-heading]]:font-medium [&_[cmdk-group-heading]]:text-muted-foreground [&_[cmdk-group-heading]]:text-xs'
/** Begins the ids of what was found elsewhere, which fits already. */
const foundMark = 'found:'

/** Every word must be there. What the label says counts for more than its heading. */
function matchCommand(id: string, search: string, [label = '', group = '']: string[] = []) {
  if (id.startsWith(foundMark)) return 0.1
  const typed = search.trim().toLowerCase()
  const name = label.toLowerCase()
  const words = typed.split(/\s+/)
  if (name.startsWith(typed)) return 1
  if (words.every((word) => name.includes(word))) return 0.8
  return words.every((word) => `${name} ${group.toLowerCase()}`.includes(word)) ? 0.4 : 0
}

interface Finds {
  typed: string
  groups: { group: string; found: Found[] }[]
}

/** What the screens' finders know of the typed words, once nobody types any more. */
function useFinds(typed: string): { groups: Finds['groups']; isLooking: boolean } {
  const sought = useSettled(typed.trim(), 150)
  const [finds, setFinds] = useState<Finds>({ typed: '', groups: [] })
  useEffect(() => {
    if (sought.length < 2) return
    const stop = new AbortController()
    const looks = offeredFinders().map(async ({ group, find }) => ({
      group,
      // One that can't be asked now leaves the others their say.
      found: await find(sought.split(/\s+/), stop.signal).catch(() => []),
    }))
    void Promise.all(looks).then((groups) => {
      if (!stop.signal.aborted) setFinds({ typed: sought, groups })
    })
    return () => stop.abort()
  }, [sought])
  const now = typed.trim()
  const isAsked = now.length > 1
  // While someone types on, what was found stays; Enter on an answer to other words would open the wrong thing.
  const isMeant = now.startsWith(finds.typed) || finds.typed.startsWith(now)
  return {
    groups: isAsked && isMeant ? finds.groups.filter(({ found }) => found.length > 0) : [],
    isLooking: isAsked && finds.typed !== now,
  }
}

interface PaletteSearchProps {
  /** What somebody has typed already. */
  begun: string
  onDone: () => void
}

/** The palette's inside, loaded when it is first opened. */
export default function PaletteSearch({ begun, onDone }: PaletteSearchProps) {
  const [groups] = useState(() =>
    Object.entries(
      Object.groupBy(
        offeredCommands().filter(({ id }) => id !== 'palette.open'),
        ({ group = screenActions }) => group,
      ),
    ).sort(([a], [b]) => Number(b === screenActions) - Number(a === screenActions)),
  )
  const [typed, setTyped] = useState(begun)
  const field = useRef<HTMLInputElement>(null)
  // The next letter goes behind those.
  useEffect(() => {
    const end = field.current?.value.length ?? 0
    field.current?.setSelectionRange(end, end)
  }, [])
  const { groups: found, isLooking } = useFinds(typed)
  const [kind, setKind] = useState<string>()
  const [days, setDays] = useState<Range>()
  const [searches, setSearches] = useState(recentSearches)
  const near = found
    .map(({ group, found: all }) => ({
      group,
      found: all.filter(({ date }) => isNear(date, days)),
    }))
    .filter((each) => each.found.length > 0)
  const chosenKind = near.some(({ group }) => group === kind) ? kind : undefined
  const finds = near.filter(({ group }) => !chosenKind || group === chosenKind)
  const switchKind = (event: KeyboardEvent) => {
    const kinds = [undefined, ...near.map(({ group }) => group)]
    const number = event.ctrlKey || event.metaKey ? Number(event.key) : 0
    if (event.key === 'Tab' && near.length > 0) {
      setKind(kinds[(kinds.indexOf(chosenKind) + 1) % kinds.length])
    } else if (number >= 1 && number < kinds.length) {
      // Once more, and all are back.
      setKind(kinds[number] === chosenKind ? undefined : kinds[number])
    } else return
    event.preventDefault()
    event.stopPropagation()
  }
  const choose = (command: Command) => {
    if (found.length > 0) keepSearch(typed)
    onDone()
    // After the palette has given the focus back, so that a dialog which opens can take it.
    setTimeout(() => void runCommand(command))
  }
  const takeLater = useEarlyEnter(typed, isLooking, () => {
    const [first] = finds.flatMap((each) => each.found)
    if (first) choose(first)
  })
  const waitForFound = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing || !isLooking) return
    const marked = event.currentTarget.querySelector('[cmdk-item][aria-selected=true]')
    // What was found for fewer letters is meant where it has all of these.
    if (marked && !marked.getAttribute('data-value')?.startsWith(foundMark)) return
    if (marked && matchesSearch(typed, [marked.textContent])) return
    event.preventDefault()
    takeLater()
  }
  return (
    <Palette
      label="Commands"
      loop
      vimBindings={false}
      filter={matchCommand}
      onKeyDown={(event) => {
        switchKind(event)
        waitForFound(event)
      }}
    >
      <div className="flex h-12 items-center gap-3 border-b px-4">
        <Search aria-hidden className="size-4 shrink-0 text-muted-foreground" />
        <Palette.Input
          ref={field}
          autoFocus
          value={typed}
          onValueChange={setTyped}
          placeholder="What would you like to do?"
          className="h-full flex-1 bg-transparent text-base outline-none"
        />
      </div>
      {typed.trim() === '' && searches.length > 0 && (
        <RecentSearches
          searches={searches}
          onChoose={(words) => {
            setTyped(words)
            field.current?.focus()
          }}
          onClear={() => setSearches(forgetSearches())}
        />
      )}
      {found.length > 0 && (
        <PaletteFilters
          kinds={near.map((each) => ({ name: each.group, count: each.found.length }))}
          kind={chosenKind}
          onKind={setKind}
          range={
            found.some((each) => each.found.some(({ date }) => date))
              ? { days, onDays: setDays }
              : undefined
          }
        />
      )}
      <Palette.List className="max-h-[min(24rem,60dvh)] scroll-py-2 overflow-y-auto overscroll-contain p-2">
        <Palette.Empty className="py-8 text-center text-muted-foreground">
          {isLooking ? 'Searching…' : 'No command matches.'}
        </Palette.Empty>
        {(chosenKind ? [] : groups).map(([group, commands]) => (
          <Palette.Group key={group} heading={group} className={groupClass}>
            {commands?.map((command) => (
              <Palette.Item
                key={command.id}
                value={command.id}
                keywords={[command.label, `${group} ${command.alias ?? ''}`]}
                onSelect={() => choose(command)}
                className="flex h-9 cursor-default select-none items-center gap-3 rounded-md px-2 data-[selected=true]:bg-accent"
              >
                {command.icon ? (
                  <command.icon aria-hidden className="size-4 text-muted-foreground" />
                ) : (
                  <span className="size-4" />
                )}
                <span className="flex-1 truncate">{command.label}</span>
                {command.shortcut && <Kbd keys={command.shortcut} />}
              </Palette.Item>
            ))}
          </Palette.Group>
        ))}
        {finds.map(({ group, found }) => (
          <Palette.Group key={`${foundMark}${group}`} heading={group} className={groupClass}>
            {found.map((each) => (
              <Palette.Item
                key={each.id}
                value={foundMark + each.id}
                onSelect={() => choose(each)}
                className="flex min-h-9 cursor-default select-none items-center gap-3 rounded-md px-2 py-1.5 data-[selected=true]:bg-accent"
              >
                {each.icon ? (
                  <each.icon aria-hidden className="size-4 shrink-0 text-muted-foreground" />
                ) : (
                  <span className="size-4 shrink-0" />
                )}
                <span dir="auto" className="min-w-0 flex-1">
                  <span className="block truncate">{each.label}</span>
                  {each.detail && (
                    <span className="block truncate text-muted-foreground text-xs">
                      {each.detail}
                    </span>
                  )}
                </span>
                {each.date && (
                  <span className="shrink-0 text-muted-foreground text-xs">
                    {each.date.length === 10 ? writeShortDay(each.date) : writeShortDate(each.date)}
                  </span>
                )}
              </Palette.Item>
            ))}
          </Palette.Group>
        ))}
      </Palette.List>
    </Palette>
  )
}
