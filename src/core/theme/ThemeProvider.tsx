import {
  createContext,
  type ReactNode,
  useCallback,
  useLayoutEffect,
  useMemo,
  useState,
} from 'react'
import { useMediaQuery } from '#core/ui/useMediaQuery.ts'
import { useRequired } from '#core/ui/useRequired.ts'
import { showKeptLook } from './keptLook.ts'

const storageKey = 'sharewickapp-theme'
const themes = ['light', 'dark', 'system'] as const

export type Theme = (typeof themes)[number]

interface ThemeState {
  theme: Theme
  /** The user has chosen a theme on this device. */
  isChosen: boolean
  /** What "system" comes to at the moment. */
  resolvedTheme: 'light' | 'dark'
  setTheme: (theme: Theme) => void
  /** Puts an app's own theme over the user's until it is taken back, or the user chooses another. */
  lendTheme: (theme: Theme | undefined) => void
}

const ThemeContext = createContext<ThemeState | undefined>(undefined)

function readStoredTheme(): Theme | undefined {
  try {
    return themes.find((theme) => theme === localStorage.getItem(storageKey))
  } catch {
    return undefined
  }
}

/** Every colour changes at once; without this each control would fade at its own pace. */
function withoutTransitions(change: () => void) {
  const style = document.createElement('style')
  style.textContent = '*, ::before, ::after { transition: none !important }'
  document.head.append(style)
  change()
  // Reading a style makes the browser apply the change while transitions are still off.
  getComputedStyle(document.body).opacity
  setTimeout(() => style.remove(), 1)
}

export function ThemeProvider({ children }: { children: ReactNode }) {
  useLayoutEffect(showKeptLook, [])
  const [own, setOwn] = useState(readStoredTheme)
  const [lent, lendTheme] = useState<Theme>()
  const theme = lent ?? own ?? 'light'
  const isChosen = own !== undefined
  const dark = useMediaQuery('(prefers-color-scheme: dark)')
  const resolvedTheme = theme === 'system' ? (dark ? 'dark' : 'light') : theme

  useLayoutEffect(() => {
    const { classList } = document.documentElement
    if (classList.contains(resolvedTheme)) return
    withoutTransitions(() => {
      classList.remove('light', 'dark')
      classList.add(resolvedTheme)
    })
  }, [resolvedTheme])

  const setTheme = useCallback((next: Theme) => {
    lendTheme(undefined)
    setOwn(next)
    try {
      localStorage.setItem(storageKey, next)
    } catch {
      // Without storage the choice lasts as long as the page.
    }
  }, [])

  const state = useMemo(
    () => ({ theme, isChosen, resolvedTheme, setTheme, lendTheme }),
    [theme, isChosen, resolvedTheme, setTheme],
  )
  return <ThemeContext value={state}>{children}</ThemeContext>
}

export const useTheme = (): ThemeState =>
  useRequired(ThemeContext, 'useTheme must be used within a ThemeProvider')
