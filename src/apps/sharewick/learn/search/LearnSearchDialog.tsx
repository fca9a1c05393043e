import { Dialog } from '@base-ui/react/dialog'
import { Search } from 'lucide-react'
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { useNavigate } from 'react-router'
import { cn } from '#core/ui/cn.ts'
import { backdropClass, panelClass, viewportClass } from '#core/ui/dialogClass.ts'
import { useEarlyEnter } from '#core/ui/useEarlyEnter.ts'
import { learnRoles } from '../catalogue/roles.ts'
import { learnHome } from '../frame/learnPlace.ts'
import { FilterChip, SearchResult } from './SearchResults.tsx'
import { type SearchEntry, tokenize } from './searchIndex.ts'
import { useLearnSearch } from './useLearnSearch.ts'

interface LearnSearchDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  /** Looks among this reader's articles first. */
  initialRole?: string
}

export function LearnSearchDialog({ open, onOpenChange, initialRole }: LearnSearchDialogProps) {
  return (
    <Dialog.Root open={open} onOpenChange={(next) => onOpenChange(next)}>
      <Dialog.Portal>
        <Dialog.Backdrop className={backdropClass} />
        <Dialog.Viewport className={cn(viewportClass, 'items-start pt-[12dvh]')}>
          <Dialog.Popup
            aria-label="Search the Learning Center"
            className={cn(panelClass, 'max-w-xl overflow-hidden text-sm')}
          >
            <SearchPanel initialRole={initialRole} onDone={() => onOpenChange(false)} />
          </Dialog.Popup>
        </Dialog.Viewport>
      </Dialog.Portal>
    </Dialog.Root>
  )
}

const mostShown = 12

function SearchPanel({ initialRole, onDone }: { initialRole?: string; onDone: () => void }) {
  const navigate = useNavigate()
  const [role, setRole] = useState<string>()
  const { query, setQuery, debounced, results, recents, pushRecent, clearRecents } = useLearnSearch(
    { role },
  )
  const [chosen, setChosen] = useState(0)
  const list = useRef<HTMLDivElement>(null)
  const tokens = tokenize(debounced)
  // The reader's own come first, without hiding the others.
  const own = results.filter((entry) => initialRole && entry.role === initialRole)
  const shown = [...own, ...results.filter((entry) => !own.includes(entry))].slice(0, mostShown)
  const current = Math.min(chosen, shown.length - 1)

  useEffect(() => {
    list.current?.querySelector(`[data-at="${current}"]`)?.scrollIntoView({ block: 'nearest' })
  }, [current])

  const open = (entry: SearchEntry) => {
    pushRecent(query)
    onDone()
    void navigate(entry.path)
  }
  const searchAll = () => {
    pushRecent(query)
    onDone()
    void navigate(`${learnHome}/search?q=${encodeURIComponent(query.trim())}`)
  }
  const isBehind = query !== debounced
  const takeLater = useEarlyEnter(query, isBehind, () => shown[0] && open(shown[0]))
  const follow = (event: KeyboardEvent) => {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (step) {
      event.preventDefault()
      setChosen((current + step + shown.length) % Math.max(1, shown.length))
    }
    const entry = shown[current]
    if (event.key !== 'Enter') return
    if (isBehind) takeLater()
    else if (entry) open(entry)
  }

  return (
    <>
      <div className="flex h-12 shrink-0 items-center gap-3 border-b px-4">
        <Search aria-hidden className="size-4 shrink-0 text-muted-foreground" />
        <input
          // biome-ignore lint/a11y/noAutofocus: the dialog opens to be typed into.
          autoFocus
          role="combobox"
          aria-expanded={shown.length > 0}
          aria-controls="learn-results"
          aria-activedescendant={shown[current] && `learn-result-${current}`}
          aria-label="Search articles, collections, glossary…"
          placeholder="Search articles, collections, glossary…"
          value={query}
          onChange={(event) => {
            setQuery(event.target.value)
            setChosen(0)
          }}
          onKeyDown={follow}
          className="h-full flex-1 bg-transparent text-base outline-none"
        />
      </div>
      <div className="flex shrink-0 gap-1.5 border-b px-4 py-2">
        <FilterChip label="Everyone" active={!role} onClick={() => setRole(undefined)} />
        {learnRoles.map((one) => (
          <FilterChip
            key={one.role}
            label={`${one.title}s`}
            active={role === one.role}
            onClick={() => setRole(one.role)}
          />
        ))}
      </div>
      <div ref={list} className="max-h-[min(24rem,56dvh)] overflow-y-auto overscroll-contain p-2">
        {shown.length > 0 && (
          <div id="learn-results" role="listbox" aria-label="Results">
            {shown.map((entry, i) => (
              // biome-ignore lint/a11y/useKeyWithClickEvents: the field above has the keyboard.
              // biome-ignore lint/a11y/useFocusableInteractive: the field above keeps the focus.
              <div
                key={`${entry.kind} ${entry.slug}`}
                id={`learn-result-${i}`}
                data-at={i}
                role="option"
                aria-selected={i === current}
                onPointerMove={() => setChosen(i)}
                onClick={() => open(entry)}
                className="flex cursor-default gap-3 rounded-md px-2 py-2 aria-selected:bg-accent"
              >
                <SearchResult entry={entry} tokens={tokens} />
              </div>
            ))}
          </div>
        )}
        {results.length > mostShown && (
          <button
            type="button"
            onClick={searchAll}
            className="w-full rounded-md px-2 py-2 text-left text-primary hover:bg-accent"
          >
            See all {results.length} results
          </button>
        )}
        {shown.length === 0 && tokens.length > 0 && (
          <p className="py-8 text-center text-muted-foreground">Nothing matches “{debounced}”.</p>
        )}
        {shown.length === 0 && tokens.length === 0 && (
          <Recents recents={recents} onChoose={setQuery} onClear={clearRecents} />
        )}
      </div>
    </>
  )
}

interface RecentsProps {
  recents: readonly string[]
  onChoose: (query: string) => void
  onClear: () => void
}

function Recents({ recents, onChoose, onClear }: RecentsProps) {
  if (recents.length === 0) {
    return (
      <p className="py-8 text-center text-muted-foreground">Try “dilution”, “83(b)” or “carry”.</p>
    )
  }
  return (
    <section aria-label="Recent searches">
      <p className="flex justify-between px-2 py-1 text-muted-foreground text-xs">
        Recent searches
        <button type="button" onClick={onClear} className="hover:text-foreground">
          Clear
        </button>
      </p>
      {recents.map((recent) => (
        <button
          key={recent}
          type="button"
          onClick={() => onChoose(recent)}
          className="block w-full truncate rounded-md px-2 py-1.5 text-left hover:bg-accent"
        >
          {recent}
        </button>
      ))}
    </section>
  )
}
