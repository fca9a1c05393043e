/** Runs before the page's own scripts and puts the bridge on its global scope. */
import { createDesktopBridge } from '../../bridge.ts'
import type { PageCall, ShellMessage } from './pageMessages.ts'

declare global {
  interface Window {
    /** Carries a call to the shell. */
    desktopCall?: (call: string) => void
    /** Takes the shell's answers and events. */
    desktopReceive?: (message: ShellMessage) => void
  }
}

const post = window.desktopCall
if (post && window === window.top) {
  const calls = new Map<number, { done: (answer: unknown) => void; fail: (e: Error) => void }>()
  const listeners = new Map<string, Set<(payload: unknown) => void>>()
  let lastId = 0

  window.desktopReceive = (message) => {
    if ('event' in message) {
      for (const listener of [...(listeners.get(message.event) ?? [])]) listener(message.payload)
      return
    }
    const call = calls.get(message.id)
    calls.delete(message.id)
    if (message.error === undefined) call?.done(message.answer)
    else call?.fail(new Error(message.error))
  }

  addEventListener('keydown', keepKeys, { capture: true })
  window.desktopBridge = createDesktopBridge(
    {
      invoke(message, payload) {
        lastId += 1
        const call: PageCall = { id: lastId, message, payload }
        post(JSON.stringify(call))
        return new Promise((done, fail) => calls.set(call.id, { done, fail }))
      },
      listen(event, listener) {
        const own = (payload: unknown) => listener(payload)
        const all = listeners.get(event) ?? new Set()
        listeners.set(event, all.add(own))
        return () => all.delete(own)
      },
    },
    DESKTOP_PLATFORM,
  )
}

/** Chromium would open an empty window of its own. The page comes first: these keys may mean something there. */
function keepKeys(event: KeyboardEvent): void {
  if (!(event.ctrlKey || event.metaKey) || !/^[nt]$/i.test(event.key)) return
  addEventListener('keydown', (unused) => unused.preventDefault(), { once: true })
}

/** The operating system, put in when the script is built. */
declare const DESKTOP_PLATFORM: string
