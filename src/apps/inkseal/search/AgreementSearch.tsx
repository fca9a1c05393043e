import { Contact, FileText, LayoutTemplate, ListFilter } from 'lucide-react'
import { type KeyboardEvent, useEffect, useId, useRef, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { cn } from '#core/ui/cn.ts'
import { useCommands } from '#core/ui/commands.ts'
import type { Icon } from '#core/ui/icon.ts'
import { optionClass, optionLabelClass, popupClass } from '#core/ui/popupClass.ts'
import { SearchField } from '#core/ui/SearchField.tsx'
import { useEarlyEnter } from '#core/ui/useEarlyEnter.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { clamp } from '#lib/number.ts'
import { listPlace } from '../parts/listPlace.ts'
import { useAgreementPlaces } from '../parts/useAgreementPlaces.ts'
import { documentStatusLook } from '../records/looks.ts'
import type { AgreementSearchResult } from './searchAgreements.ts'
import { useAgreementSearch } from './useAgreementSearch.ts'

interface Choice {
  key: string
  icon: Icon
  title: string
  detail?: string
  open: () => void
}

const icons = { document: FileText, template: LayoutTemplate, contact: Contact }

/** Finds agreements, templates and contacts from anywhere in the app. "/" leads to it. */
export function AgreementSearch() {
  const id = useId()
  const { open } = useFrame()
  const { showAgreement } = useAgreementPlaces()
  const { currentWorkspace } = useWorkspace()
  const { query, setQuery, results, isAnswered, recentDocs } = useAgreementSearch(
    currentWorkspace?.id,
  )
  const area = useRef<HTMLDivElement>(null)
  const field = useRef<HTMLInputElement>(null)
  const [isOpen, setOpen] = useState(false)
  const [at, setAt] = useState(0)
  useCommands([
    {
      id: 'agreements.find',
      label: 'Find an agreement',
      group: 'Inkseal',
      shortcut: '/',
      run: () => field.current?.focus(),
    },
  ])

  const toChoice = ({ id, type, title, subtitle, status }: AgreementSearchResult): Choice => ({
    key: id,
    icon: icons[type],
    title,
    detail: status ? documentStatusLook(status).label : subtitle,
    open: () => {
      if (type === 'document') showAgreement(id)
      else if (type === 'template') open('templates')
      else open(listPlace({ q: `signer:${subtitle}` }))
    },
  })
  const typed = query.trim()
  const choices: Choice[] = typed
    ? [
        ...results.map(toChoice),
        {
          key: 'all',
          icon: ListFilter,
          title: `All agreements with “${typed}”`,
          open: () => open(listPlace({ q: typed })),
        },
      ]
    : recentDocs.map(toChoice)
  const isShown = isOpen && choices.length > 0 && (!typed || isAnswered)
  const active = clamp(at, 0, choices.length - 1)

  useEffect(() => {
    const leave = ({ target }: Event) => {
      if (!area.current?.contains(target as Node)) setOpen(false)
    }
    document.addEventListener('mousedown', leave)
    return () => document.removeEventListener('mousedown', leave)
  }, [])

  const choose = (choice: Choice | undefined) => {
    if (!choice) return
    setOpen(false)
    setQuery('')
    field.current?.blur()
    choice.open()
  }
  const isWaiting = typed !== '' && !isAnswered
  const takeLater = useEarlyEnter(typed, isWaiting, () => choose(choices[0]))
  const follow = (event: KeyboardEvent) => {
    if (event.key === 'Escape') {
      setOpen(false)
      if (!query) field.current?.blur()
    } else if (event.key === 'Enter' && isWaiting) takeLater()
    else if (!isShown) return
    else if (event.key === 'ArrowDown') setAt(active + 1)
    else if (event.key === 'ArrowUp') setAt(active - 1)
    else if (event.key === 'Enter') choose(choices[active])
    else return
    event.preventDefault()
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: keys and focus of the field inside
    <div
      ref={area}
      className="relative w-full max-md:w-28"
      onKeyDownCapture={follow}
      onFocus={() => setOpen(true)}
      onBlur={({ relatedTarget }) => {
        if (relatedTarget && !area.current?.contains(relatedTarget)) setOpen(false)
      }}
    >
      <SearchField
        ref={field}
        label="Search agreements, people, templates"
        value={query}
        onValueChange={(next) => {
          setQuery(next)
          setAt(0)
          setOpen(true)
        }}
        className="h-7 w-full"
      />
      {isShown && (
        <div
          id={id}
          role="listbox"
          aria-label={typed ? 'Found' : 'Opened lately'}
          className={cn(
            popupClass,
            'absolute right-0 left-0 max-md:left-auto top-full z-50 mt-1 max-h-96 min-w-72 overflow-y-auto p-1 [-webkit-app-region:no-drag]',
          )}
        >
          {!typed && <p className={optionLabelClass}>Opened lately</p>}
          {choices.map((choice, i) => (
            // biome-ignore lint/a11y/useKeyWithClickEvents: the field above has the keyboard
            // biome-ignore lint/a11y/useFocusableInteractive: the focus stays in the field
            <div
              key={choice.key}
              role="option"
              aria-selected={i === active}
              ref={(option) => {
                if (i === active) option?.scrollIntoView({ block: 'nearest' })
              }}
              onMouseMove={() => setAt(i)}
              onMouseDown={(event) => event.preventDefault()}
              onClick={() => choose(choice)}
              className={cn(optionClass, i === active && 'bg-accent')}
            >
              <choice.icon aria-hidden className="text-muted-foreground" />
              <span className="min-w-0 flex-1 truncate">{choice.title}</span>
              <span className="max-w-32 truncate text-muted-foreground text-xs">
                {choice.detail}
              </span>
            </div>
          ))}
        </div>
      )}
    </div>
  )
}
