import { useEffect } from 'react'
import { useLocation } from 'react-router'

const titles: [prefix: string, title: string][] = [
  ['/auth', 'Sign In - Sharewick'],
  ['/reset-password', 'Reset Password - Sharewick'],
  ['/sharewick/learn', 'Learning Center - Sharewick'],
]

/** Keeps the window's title in step with the path. */
export function PageTitleSync() {
  const { pathname } = useLocation()
  useEffect(() => {
    document.title = titles.find(([prefix]) => pathname.startsWith(prefix))?.[1] ?? 'Sharewick'
  }, [pathname])
  return null
}
