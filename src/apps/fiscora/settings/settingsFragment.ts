import { useEffect } from 'react'
import { useLocation, useNavigate } from 'react-router'

/** What a fragment such as "#settings/tax?tab=rates" names. */
export function readSettingsFragment(hash: string): { panel: string; tab: string } | undefined {
  const [, panel, query] = /^#settings\/([^?]+)(?:\?(.*))?$/.exec(hash) ?? []
  return panel ? { panel, tab: new URLSearchParams(query).get('tab') ?? '' } : undefined
}

const writeSettingsFragment = (panel: string, tab?: string) =>
  `#settings/${panel}${tab ? `?tab=${encodeURIComponent(tab)}` : ''}`

/**
 * Keeps the open panel and the address's fragment in step, so that a link, a reload and a typed fragment
 * lead to the same place. The fragment decides where both name a panel.
 */
export function useSettingsFragment(): void {
  const { pathname, hash } = useLocation()
  const navigate = useNavigate()
  const shown = /^\/fiscora\/settings\/([^/]+)/.exec(pathname)?.[1]
  const asked = readSettingsFragment(hash)?.panel
  useEffect(() => {
    if (asked && asked !== shown) {
      void navigate(`/fiscora/settings/${asked}${hash}`, { replace: true })
    } else if (shown && !asked) {
      void navigate({ pathname, hash: writeSettingsFragment(shown) }, { replace: true })
    }
  }, [asked, shown, pathname, hash, navigate])
}

/** A panel's own tabs, which the fragment names. */
export function useSettingsSubTab<Tab extends string>(
  panel: string,
  defaultTab: Tab,
  allowed?: readonly Tab[],
): [Tab, (tab: Tab) => void] {
  const { pathname, search, hash } = useLocation()
  const navigate = useNavigate()
  const isAllowed = (tab: string): tab is Tab =>
    tab !== '' && (!allowed || allowed.some((each) => each === tab))
  const asked = readSettingsFragment(hash)
  const tab = asked?.panel === panel && isAllowed(asked.tab) ? asked.tab : defaultTab

  const setTab = (next: Tab) => {
    const fragment = writeSettingsFragment(
      panel,
      isAllowed(next) && next !== defaultTab ? next : undefined,
    )
    if (fragment !== hash) void navigate({ pathname, search, hash: fragment }, { replace: true })
  }
  return [tab, setTab]
}
