import { useEffect } from 'react'
import { useNavigate } from 'react-router'
import { callFunction } from '#core/data/functions.ts'
import { refreshTables } from '#core/data/queries.ts'
import { desktopBridge } from '#core/desktop/desktopBridge.ts'
import { toast } from '#core/ui/toast.tsx'
import { readObject } from '#lib/read.ts'

export type Provider = 'google' | 'microsoft' | 'zoom'

const names = { google: 'Google', microsoft: 'Microsoft', zoom: 'Zoom' }

/** Leads to the service's own sign-in page, which brings people back to this screen. */
export async function beginConnecting(provider: Provider): Promise<void> {
  try {
    const returnTo = location.origin + location.pathname
    const { url } = await callFunction('daymark-connect', { action: 'begin', provider, returnTo })
    if (!url) return
    // The desktop app stays open: its own link brings people back to it.
    if (desktopBridge()) window.open(url)
    else location.assign(url)
  } catch (error) {
    toast.error(`${names[provider]} could not be connected`, {
      description: (error as Error).message,
    })
  }
}

const isOurs = (state: string): boolean => {
  try {
    return readObject(JSON.parse(atob(state))).source === 'daymark'
  } catch {
    return false
  }
}

/** Ends a sign-in that brought somebody back. */
export function useFinishedConnecting(): void {
  const navigate = useNavigate()
  useEffect(() => {
    const came = new URLSearchParams(location.search)
    const [code, state] = [came.get('code'), came.get('state')]
    if (!code || !state || !isOurs(state)) return
    // Gone from the address at once, so that it happens once however often the page is drawn.
    history.replaceState(history.state, '', location.pathname)
    void navigate(location.pathname, { replace: true })
    callFunction('daymark-connect', { action: 'finish', code, state }).then(
      async ({ provider, address }) => {
        toast.success(`${names[provider as Provider]} is connected`, { description: address })
        await refreshTables(['daymark_connections'])
      },
      (error: Error) => toast.error('Nothing was connected', { description: error.message }),
    )
  }, [navigate])
}
