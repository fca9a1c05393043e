import { useEffect, useState } from 'react'
import { useNavigate } from 'react-router'
import { desktopBridge } from '#core/desktop/desktopBridge.ts'
import { readObject } from '#lib/read.ts'
import type { OutlookSyncState } from './useOutlookSync.ts'

export type OutlookScreen = 'main' | 'conflicts' | 'merge' | 'new' | 'history' | 'settings'

const sourceOf = (state: string): unknown => {
  try {
    return readObject(JSON.parse(atob(state))).source
  } catch {
    return undefined
  }
}

/** The screen that is shown, and the way to Outlook's sign-in page and back. */
export function useOutlookPanelState(sync: OutlookSyncState) {
  const [subPanel, setSubPanel] = useState<OutlookScreen>('main')
  const { exchangeCode } = sync
  const navigate = useNavigate()

  // Gone from the address at once, so that it happens once however often the page is drawn.
  useEffect(() => {
    const came = new URLSearchParams(location.search)
    const [code, state] = [came.get('code'), came.get('state')]
    if (!code || !state || sourceOf(state) !== 'dealwright') return
    void exchangeCode({ code, state, redirectUri: location.origin + location.pathname })
    history.replaceState(history.state, '', location.pathname)
    // Otherwise the router brings them back with its next step.
    void navigate(location.pathname, { replace: true })
  }, [exchangeCode, navigate])

  const handleConnect = async () => {
    const address = await sync.getAuthUrl(location.origin + location.pathname)
    // The desktop app stays open: its own link brings people back to it.
    if (desktopBridge()) window.open(address)
    else location.assign(address)
  }
  return { subPanel, setSubPanel, handleConnect }
}
