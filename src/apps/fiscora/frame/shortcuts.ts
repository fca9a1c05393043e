import { Search } from 'lucide-react'
import { useEffect } from 'react'
import type { AppKey } from '#core/frame/KeyList.tsx'
import { useCommands } from '#core/ui/commands.ts'
import { isEditable, isOverlayOpen } from '#core/ui/keyboardScope.ts'
import { runOffered } from '#core/ui/runOffered.ts'
import { useCompanyContext } from './FinanceAppState.tsx'
import { sections } from './sections.ts'

/** After a G, the key of each of these opens it. */
const places: Record<string, string> = { i: 'invoices', b: 'bills', r: 'reports' }
const isThere = (section: string | undefined) => sections.some(({ key }) => key === section)

const goKeys = (
  [
    ['i', 'G then I', 'Invoices'],
    ['b', 'G then B', 'Bills'],
    ['r', 'G then R', 'Reports'],
  ] as const
).filter(([key]) => isThere(places[key]))

/** For the list that "?" shows. */
export const appKeys: readonly AppKey[] = goKeys.map(([, keys, label]) => ({ keys, label }))

/** The keys that the app knows, without those of sections that aren't there. */
export const shortcuts: readonly (readonly [keys: string, action: string])[] = [
  ['Ctrl/Cmd K', 'Open command palette / settings search'],
  ...goKeys.map(([, keys, label]) => [keys, `Go to ${label}`] as const),
  ['N', 'New (context-aware)'],
  ['/', 'Focus search'],
  ['?', 'Show this shortcut sheet'],
]

function focusSearch(): void {
  const field = document.querySelector<HTMLElement>(
    'input[type=search], input[placeholder^=Search]',
  )
  if (field) field.focus()
  else runOffered('palette.open')
}

export function useFinanceShortcuts(): void {
  const { setActiveSection } = useCompanyContext()
  useCommands([
    {
      id: 'search.focus',
      label: 'Search this page',
      icon: Search,
      shortcut: '/',
      run: focusSearch,
    },
  ])

  useEffect(() => {
    let armedUntil = 0
    const follow = (event: KeyboardEvent) => {
      if (event.ctrlKey || event.metaKey || event.altKey) return
      if (isEditable(event.target) || isOverlayOpen()) return
      const isArmed = event.timeStamp < armedUntil
      armedUntil = !isArmed && event.key.toLowerCase() === 'g' ? event.timeStamp + 1000 : 0
      const place = places[event.key.toLowerCase()]
      if (!isArmed || !place || !isThere(place)) return
      event.preventDefault()
      setActiveSection(place)
    }
    // Ahead of the commands of the screen, for which the second key may mean something else.
    window.addEventListener('keydown', follow, { capture: true })
    return () => window.removeEventListener('keydown', follow, { capture: true })
  }, [setActiveSection])
}
