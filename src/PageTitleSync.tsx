import { useEffect } from 'react'
import { useLocation } from 'react-router'
import { suiteApps } from '#core/apps/suiteApps.ts'
import { productName } from '#core/start/product.tsx'

const titles: [prefix: string, title: string][] = [
  ['/auth', 'Sign In'],
  ['/reset-password', 'Reset Password'],
  ['/sharewick/learn', 'Learning Center'],
]

function titleOf(path: string): string {
  const title = titles.find(([prefix]) => path.startsWith(prefix))?.[1]
  if (title) return `${title} - ${productName()}`
  return suiteApps().find(({ route }) => path.startsWith(route))?.title ?? productName()
}

/** Keeps the window's title in step with the path. */
export function PageTitleSync() {
  const { pathname } = useLocation()
  useEffect(() => {
    document.title = titleOf(pathname)
  }, [pathname])
  return null
}
