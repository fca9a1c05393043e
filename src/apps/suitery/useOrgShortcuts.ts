/*
 * Listens on the window for key presses with Command or Control and turns them into calls of the
 * caller's handlers, a digit picking a place by its position in a list and a letter or the slash
 * picking one handler.
 */
import { useEffect } from 'react'
import { isEditable, isOverlayOpen } from '#core/ui/keyboardScope.ts'

/**
 * The order decides the digits: key 3 takes index 2, which is "members".
 */
const places = ['overview', 'teams', 'members', 'directory', 'analytics', 'settings']

interface OrgShortcuts {
  enabled?: boolean
  onTabChange?: (place: string) => void
  onInvite?: () => void
  onTeamSwitcher?: () => void
  onShowPermissions?: () => void
  onRefresh?: () => void
  onShowShortcuts?: () => void
}

/** Keys of the whole app, with Command or Control alike. Those that lead nowhere keep their usual meaning. */
export function useOrgShortcuts({ enabled = true, ...handlers }: OrgShortcuts): void {
  // Without a dependency list the listener is replaced after each render, so it calls the handlers
  // of the latest one.
  useEffect(() => {
    if (!enabled) return
    const follow = (event: KeyboardEvent) => {
      if (!(event.metaKey || event.ctrlKey) || isEditable(event.target) || isOverlayOpen()) return
      const key = event.key.toLowerCase()
      const place = /^[1-6]$/.test(key) ? places[Number(key) - 1] : undefined
      const { onTabChange } = handlers
      const run =
        place && onTabChange
          ? () => onTabChange(place)
          : {
              i: handlers.onInvite,
              t: handlers.onTeamSwitcher,
              p: handlers.onShowPermissions,
              r: handlers.onRefresh,
              '/': handlers.onShowShortcuts,
            }[key]
      if (!run) return
      event.preventDefault()
      run()
    }
    window.addEventListener('keydown', follow)
    return () => window.removeEventListener('keydown', follow)
  })
}
