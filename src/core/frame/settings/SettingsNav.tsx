import { useEffect, useRef, useState } from 'react'
import { NavItem } from '#core/frame/NavItem.tsx'
import { Input } from '#core/ui/Input.tsx'
import { isEditable } from '#core/ui/keyboardScope.ts'
import type { SettingsGroup, SettingsPanel } from './settingsPanels.ts'

interface SettingsNavProps {
  label?: string
  placeholder?: string
  activeKey: string
  onSelect: (key: string) => void
  groups: readonly SettingsGroup[]
  panels: readonly SettingsPanel[]
  search: (query: string) => readonly { key: string }[]
}

export function SettingsNav({
  label = 'Settings sections',
  placeholder = 'Search settings…',
  activeKey,
  onSelect,
  groups,
  panels: listed,
  search,
}: SettingsNavProps) {
  const [query, setQuery] = useState('')
  const searchBox = useRef<HTMLInputElement>(null)

  useEffect(() => {
    const focusSearch = (event: KeyboardEvent) => {
      if (event.key !== '/' || event.ctrlKey || event.metaKey || event.altKey) return
      if (isEditable(event.target)) return
      event.preventDefault()
      searchBox.current?.focus()
    }
    window.addEventListener('keydown', focusSearch)
    return () => window.removeEventListener('keydown', focusSearch)
  }, [])

  const matches = search(query).filter((match) => listed.some(({ key }) => key === match.key))

  return (
    <nav aria-label={label}>
      <div className="sticky -top-4 z-10 -mx-3 -mt-4 bg-background px-3 pt-4 pb-3">
        <Input
          ref={searchBox}
          type="search"
          aria-label="Search settings"
          placeholder={placeholder}
          value={query}
          onValueChange={setQuery}
          onKeyDown={(event) => {
            if (event.key === 'Enter' && matches[0]) onSelect(matches[0].key)
            if (event.key === 'Escape') {
              setQuery('')
              event.currentTarget.blur()
            }
          }}
        />
      </div>
      {matches.length === 0 && (
        <p className="px-2 text-muted-foreground">No settings match “{query}”</p>
      )}
      {groups.map(({ key: group, label, hint }) => {
        const panels = listed.filter(
          (panel) => panel.group === group && matches.some(({ key }) => key === panel.key),
        )
        if (panels.length === 0) return null
        return (
          <section key={group} className="mb-3">
            <h2 className="px-2 pb-1 font-medium text-2xs text-muted-foreground uppercase tracking-wide">
              {label}
            </h2>
            {hint && <p className="px-2 pb-1 text-muted-foreground text-xs">{hint}</p>}
            {panels.map((panel) => (
              <NavItem
                key={panel.key}
                icon={panel.icon}
                isCurrent={panel.key === activeKey}
                onClick={() => onSelect(panel.key)}
              >
                {panel.label}
              </NavItem>
            ))}
          </section>
        )
      })}
    </nav>
  )
}
