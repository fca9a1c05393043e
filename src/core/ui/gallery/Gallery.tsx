import { type ReactNode, useEffect, useState } from 'react'
import { ThemeProvider, useTheme } from '#core/theme/ThemeProvider.tsx'
import { Button } from '../Button.tsx'
import { ConfirmHost } from '../confirm.tsx'
import { LiveRegionAnnouncer } from '../LiveRegionAnnouncer.tsx'
import { TooltipProvider } from '../Tooltip.tsx'
import { Toaster } from '../toast.tsx'

/** A shared piece shows itself in a file beside it, named after the piece: `Piece.gallery.tsx`. */
const found = import.meta.glob<() => ReactNode>('../../**/*.gallery.tsx', {
  eager: true,
  import: 'default',
})
const pages = Object.fromEntries(
  Object.entries(found).map(([path, Page]) => [/([^/]+)\.gallery/.exec(path)?.[1] ?? path, Page]),
)

/** Every control in every state, for development: `npm run dev` prints its address. */
export function Gallery() {
  return (
    <ThemeProvider>
      <TooltipProvider>
        <LiveRegionAnnouncer>
          <Toaster />
          <ConfirmHost />
          <Frame />
        </LiveRegionAnnouncer>
      </TooltipProvider>
    </ThemeProvider>
  )
}

function useHash() {
  const [hash, setHash] = useState(location.hash.slice(1))
  useEffect(() => {
    const follow = () => setHash(location.hash.slice(1))
    addEventListener('hashchange', follow)
    return () => removeEventListener('hashchange', follow)
  }, [])
  return hash
}

function Frame() {
  const { theme, setTheme } = useTheme()
  const name = useHash()
  const Page = pages[name] ?? pages.Actions!
  return (
    <div className="flex h-full">
      <nav className="flex w-44 shrink-0 flex-col gap-0.5 border-r p-3">
        {Object.keys(pages).map((page) => (
          <a
            key={page}
            href={`#${page}`}
            aria-current={page === name ? 'page' : undefined}
            className="rounded-md px-2 py-1 hover:bg-accent aria-[current]:bg-accent aria-[current]:font-medium"
          >
            {page}
          </a>
        ))}
        <Button
          variant="outline"
          size="sm"
          className="mt-auto"
          onClick={() => setTheme(theme === 'dark' ? 'light' : 'dark')}
        >
          {theme === 'dark' ? 'Light' : 'Dark'}
        </Button>
      </nav>
      <main className="min-w-0 flex-1 overflow-auto p-6">
        <Page />
      </main>
    </div>
  )
}
