/*
 * Runs a GIF search from a small form in a popover and lists the previews that the `search-gifs`
 * function returns. Picking a preview hands its `url` to the caller, not the `preview` address,
 * and then closes and empties the popover. The line under the grid is worked out from `results`,
 * `isBusy`, `failure` and `text` together, so a new way for a search to end has to leave all four
 * in step.
 */
import { Clapperboard, Search } from 'lucide-react'
import { useState } from 'react'
import { callFunction } from '#core/data/functions.ts'
import { Button } from '#core/ui/Button.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { Spinner } from '#core/ui/Spinner.tsx'

interface GifResult {
  id: string
  url: string
  preview: string
}

/** Finds moving pictures. */
export function GifSearchPopover({ onSelectGif }: { onSelectGif: (address: string) => void }) {
  const [isOpen, setOpen] = useState(false)
  const [text, setText] = useState('')
  const [results, setResults] = useState<readonly GifResult[]>([])
  const [isBusy, setBusy] = useState(false)
  const [failure, setFailure] = useState<string>()
  const search = async () => {
    // Blank text is refused, but text that passes is sent untrimmed. A second submit during a
    // running search returns at once, so two answers cannot overwrite each other out of order.
    if (!text.trim() || isBusy) return
    setBusy(true)
    setFailure(undefined)
    try {
      const answer = await callFunction('search-gifs', { query: text, limit: 20 })
      setResults(answer.results)
    } catch (error) {
      console.error('GIF search error:', error)
      // The failure message is shown only while `results` is empty, so pictures from an earlier
      // search have to go.
      setResults([])
      setFailure((error as Error).message)
    } finally {
      setBusy(false)
    }
  }
  return (
    <Popover
      open={isOpen}
      onOpenChange={setOpen}
      className="w-80"
      trigger={
        <Button variant="ghost" size="sm" title="GIF">
          <Clapperboard aria-hidden /> <span className="max-xl:sr-only">GIF</span>
        </Button>
      }
    >
      <form
        className="flex gap-2"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load a new page.
          event.preventDefault()
          void search()
        }}
      >
        <input
          aria-label="Search GIFs"
          placeholder="Search GIFs..."
          value={text}
          onChange={({ target }) => setText(target.value)}
          className="h-8 min-w-0 flex-1 rounded-md border bg-field px-2.5 outline-none focus:border-ring"
        />
        <Button type="submit" variant="outline" size="icon" aria-label="Search" disabled={isBusy}>
          {isBusy ? <Spinner className="size-4" /> : <Search aria-hidden />}
        </Button>
      </form>
      <div className="mt-2 grid max-h-64 grid-cols-2 gap-1.5 overflow-y-auto">
        {results.map(({ id, url, preview }) => (
          <button
            key={id}
            type="button"
            className="aspect-[4/3] overflow-hidden rounded-md"
            onClick={() => {
              onSelectGif(url)
              setOpen(false)
              setText('')
              setResults([])
            }}
          >
            <img
              src={preview}
              alt="GIF"
              loading="lazy"
              draggable={false}
              className="size-full object-cover"
            />
          </button>
        ))}
      </div>
      {results.length === 0 && !isBusy && (
        <p className="py-4 text-center text-muted-foreground">
          {failure ?? (text ? 'No results found' : 'Search for GIFs to insert')}
        </p>
      )}
      <p className="mt-2 text-center text-2xs text-muted-foreground">Powered by Klipy</p>
    </Popover>
  )
}
