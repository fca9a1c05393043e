import { type ComponentType, lazy, Suspense, useLayoutEffect } from 'react'
import { BrowserRouter, Route, Routes } from 'react-router'
import { useMediaQuery } from '#core/ui/useMediaQuery.ts'
import { OutsideBoundary } from './OutsideBoundary.tsx'
import type { OutsidePage } from './outsidePages.ts'

/** The pages for people without an account, in the colours that their device prefers. */
export function OutsidePages({ pages }: { pages: readonly OutsidePage[] }) {
  const dark = useMediaQuery('(prefers-color-scheme: dark)')
  useLayoutEffect(() => {
    document.documentElement.classList.toggle('dark', dark)
  }, [dark])
  return (
    <OutsideBoundary>
      <BrowserRouter>
        <Suspense>
          <Routes>
            {pages.map((page) => (
              <Route key={page.path} path={page.path} element={<Page page={page} />} />
            ))}
          </Routes>
        </Suspense>
      </BrowserRouter>
    </OutsideBoundary>
  )
}

const screens = new Map<OutsidePage, ComponentType>()

/** Loads the page that is asked for before anything is drawn: React shows what comes later a third of a second late. */
export async function openFirst(page: OutsidePage | undefined): Promise<void> {
  // What fails here is tried again, and told, when the page is drawn.
  const loaded = await page?.load().catch(() => undefined)
  if (page && loaded) screens.set(page, loaded.default)
}

function Page({ page }: { page: OutsidePage }) {
  const Screen = screens.get(page) ?? lazy(page.load)
  screens.set(page, Screen)
  return <Screen />
}
