/*
 * Shows a shared page to whoever opens its link and lets them save it as a PDF. The token from the
 * address and the visit go to SharedView, which hands over the page once it has it. The ready page
 * then draws the sections, ties the reading time to the main element and reports a saved PDF. Code
 * for writing the PDF is loaded at the first click.
 */
import { Download } from 'lucide-react'
import { type CSSProperties, useState } from 'react'
import { useParams } from 'react-router'
import { memberSession } from '#core/outside/memberSession.ts'
import { SharedView } from '#core/outside/SharedView.tsx'
import { outsideAddress } from '#core/richText/blocks/media/fileAddress.ts'
import { readerViews } from '#core/richText/blocks/readerViews.tsx'
import { RichText } from '#core/richText/RichText.tsx'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { Notice } from '#core/ui/Notice.tsx'
import type { OfferlyPage } from '#lib/offerly/page.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import { readableOnWhite } from '#lib/trade/papers/paperColors.ts'
import './salesPage.css'
import { callPage } from './callPage.ts'
import { useReadingTime } from './useReadingTime.ts'
import { visitOf } from './visit.ts'

/** Pictures come with addresses that open for visitors. */
const views = readerViews((attributes) => ({ url: outsideAddress(attributes), isLoading: false }))

/** Editors leave empty lines at the end, which would stand as a hole between two sections. */
function upToLastWord(body: RichDocument | null): RichDocument | null {
  if (!body?.content) return body
  // Finds the last block that is no paragraph or is a paragraph with content. For text, empty,
  // empty that is 0, and one block remains. If all are empty it is -1, and the slice leaves
  // nothing. Empty lines between texts stay.
  const last = body.content.findLastIndex(
    ({ type, content }) => type !== 'paragraph' || Boolean(content?.length),
  )
  // A copy, so the page data that savePage uses keeps its full content.
  return { ...body, content: body.content.slice(0, last + 1) }
}

/** A sales page for whoever has its link. */
export default function SalesPage() {
  const { token = '' } = useParams()
  // Passed as a function, so React calls it for the first render only and the visit stays the same
  // while the page is open.
  const [visit] = useState(visitOf)
  return (
    <SharedView<OfferlyPage>
      from="offerly-page"
      link={{ token, ...visit }}
      session={memberSession}
      noun="page"
      titleOf={(page) => page?.title ?? 'Page'}
    >
      {(page) => <ReadyPage page={page} token={token} />}
    </SharedView>
  )
}

/**
 * Draws a page that has arrived. The accent is made readable on white before it becomes a style
 * property, and without one both class and property are left out. Contents appear from three
 * sections on, and their links depend on each section carrying its own id. The save button is
 * missing when there are no sections.
 */
function ReadyPage({ page, token }: { page: OfferlyPage; token: string }) {
  const { title, company, accent, footer, sections } = page
  // The ref has to sit on the element that holds the sections.
  const article = useReadingTime(token, page.view)
  const [failure, setFailure] = useState<string>()
  const save = async () => {
    // Takes away the notice of an earlier try before a new one starts.
    setFailure(undefined)
    // The import is inside as well, so code that fails to load is shown like a failure while
    // writing.
    try {
      // What writes the file weighs more than the page.
      const { savePage } = await import('./savePage.ts')
      await savePage(page)
      // Comes after savePage, so a failed PDF isn't counted. Without page.view nothing is
      // reported, and a failing report doesn't reach the reader.
      if (page.view) callPage({ token, saved: 'pdf' })
    } catch (error) {
      // Anything thrown that is no Error, or has no message, gets the general sentence.
      setFailure((error instanceof Error && error.message) || 'The PDF could not be made.')
    }
  }
  return (
    <div
      className={cn('sales-page flex min-h-dvh flex-col', accent && 'has-accent')}
      style={{ '--own-accent': accent ? readableOnWhite(accent) : undefined } as CSSProperties}
    >
      <header className="for-thumbs sticky top-0 z-10 flex min-h-12 items-center gap-3 border-b bg-background px-5 py-2 print:hidden">
        <p className="min-w-0 flex-1 truncate font-medium">{company}</p>
        {sections.length > 0 && (
          <Button variant="outline" onClick={save}>
            <Download aria-hidden /> Save as PDF
          </Button>
        )}
      </header>
      <main ref={article} className="mx-auto w-full max-w-3xl flex-1 px-5 pt-10 pb-16">
        {failure && (
          <Notice tone="destructive" className="mb-6">
            {failure}
          </Notice>
        )}
        <h1 dir="auto" className="text-balance font-semibold text-3xl tracking-tight sm:text-4xl">
          {title}
        </h1>
        {sections.length === 0 && (
          <p className="mt-4 text-lg text-muted-foreground">
            There is nothing to read here at the moment. Ask whoever sent you the link.
          </p>
        )}
        {sections.length > 2 && (
          <nav aria-label="Contents" className="mt-6 border-y py-3 text-base print:hidden">
            <ol className="flex flex-col gap-1.5">
              {sections.map((section) => (
                <li key={section.id}>
                  <a href={`#${section.id}`}>{section.title}</a>
                </li>
              ))}
            </ol>
          </nav>
        )}
        {sections.map((section) => (
          <section key={section.id} id={section.id} data-section className="scroll-mt-16 pt-12">
            <h2 dir="auto" className="mb-4 text-balance font-semibold text-2xl tracking-tight">
              {section.title}
            </h2>
            <RichText content={upToLastWord(section.body)} views={views} className="article" />
          </section>
        ))}
      </main>
      {footer && (
        <footer className="border-t px-5 py-4 text-center text-muted-foreground text-xs">
          {footer}
        </footer>
      )}
    </div>
  )
}
