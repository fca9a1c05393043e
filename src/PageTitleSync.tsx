import { useEffect } from 'react'
import { useLocation } from 'react-router'
import { suiteApps } from '#core/apps/suiteApps.ts'
import { productName } from '#core/start/product.tsx'

function titleOf(path: string): string {
  if (path.startsWith('/auth')) return `Sign In - ${productName()}`
  if (path.startsWith('/reset-password')) return `Reset Password - ${productName()}`
  if (path.startsWith('/sharewick/learn')) return 'Learning Center - Sharewick'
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
