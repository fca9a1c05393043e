import { Download } from 'lucide-react'
import { type CSSProperties, useState } from 'react'
import { useParams } from 'react-router'
import { publicFileAddress } from '#core/files/publicFileAddress.ts'
import { OutsideTitle } from '#core/outside/OutsideTitle.tsx'
import { SharedView } from '#core/outside/SharedView.tsx'
import { RichText } from '#core/richText/RichText.tsx'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { Notice } from '#core/ui/Notice.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import type { SharedDocument } from '#lib/documents/sharedDocument.ts'
import { pageGeometry } from '../../editor/pageGeometry.ts'
import { readerViews } from '../../text/readerViews.tsx'
import '../../editor/page.css'
import './sharedDocument.css'

const titleOf = ({ title }: SharedDocument) => title || 'Untitled Document'

/** A document for whoever has its link. */
export default function SharedDocumentPage() {
  const { token } = useParams()
  return (
    <SharedView<SharedDocument>
      from="scrivana-shared"
      link={{ token }}
      noun="document"
      titleOf={(shared) => (shared ? titleOf(shared) : 'Document')}
      loading={
        <main
          className="mx-auto max-w-198.5 px-4 py-16"
          role="status"
          aria-label="Loading document"
        >
          <Skeleton className="h-[80dvh] w-full" />
        </main>
      }
    >
      {(shared) => <ReadyDocument shared={shared} />}
    </SharedView>
  )
}

function ReadyDocument({ shared }: { shared: SharedDocument }) {
  const { branding, content, watermark } = shared
  const { width, height, margin } = pageGeometry(shared)
  const [failure, setFailure] = useState<string>()
  const download = async () => {
    setFailure(undefined)
    try {
      // What writes the file weighs more than the page.
      const { saveSharedDocument } = await import('./saveSharedDocument.ts')
      await saveSharedDocument(shared)
    } catch (error) {
      setFailure((error instanceof Error && error.message) || 'The PDF could not be made.')
    }
  }
  return (
    <div className="min-h-dvh bg-muted/60">
      <header className="for-thumbs sticky top-0 z-10 flex min-h-12 items-center gap-3 border-b bg-background px-4 py-2 print:hidden">
        <OutsideTitle title={titleOf(shared)} company={branding?.document_company_name} />
        {shared.can_download && (
          <Button variant="outline" onClick={download}>
            <Download aria-hidden /> Save as PDF
          </Button>
        )}
      </header>
      {failure && (
        <Notice tone="destructive" className="mx-auto mt-3 max-w-198.5">
          {failure}
        </Notice>
      )}
      <main className="px-0 py-0 sm:px-4 sm:py-6">
        <article
          className={cn(
            'document-page shared-document',
            branding?.document_font === 'serif' && 'is-serif',
          )}
          style={
            {
              '--page-width': `${width}px`,
              '--page-height': `${height}px`,
              '--page-margin': `${margin.pixels}px`,
              '--page-zoom': 1,
              '--document-heading': branding?.primary_color ?? undefined,
              '--document-link': branding?.accent_color ?? undefined,
            } as CSSProperties
          }
        >
          {watermark && (
            <div aria-hidden className="document-watermark">
              <span>{watermark}</span>
            </div>
          )}
          {branding?.logo_url && (
            <img
              src={publicFileAddress(branding.logo_url)}
              alt={branding.document_company_name ?? ''}
              className="mb-6 max-h-16"
            />
          )}
          <RichText content={content} views={readerViews} />
        </article>
      </main>
    </div>
  )
}
