import { type ReactNode, useEffect, useState } from 'react'
import { useWidth } from '#core/ui/useWidth.ts'
import type { PDFDocumentProxy } from './openPdf.ts'
import { type PageSize, PdfPage } from './PdfPage.tsx'

interface PdfPagesProps {
  pdf: PDFDocumentProxy
  /** Times the width of the room; 1 fills it. */
  zoom?: number
  /** Laid over a page of this size in pixels. */
  renderPageOverlay?: (page: number, size: PageSize) => ReactNode
}

/**
 * The pages of a PDF below each other, as wide as their room. Only those near the window are drawn, so
 * that a hundred pages need no more memory than a few.
 */
export function PdfPages({ pdf, zoom = 1, renderPageOverlay }: PdfPagesProps) {
  const [room, setRoom] = useState<HTMLDivElement | null>(null)
  const width = Math.floor(useWidth(room) * zoom)
  const [first, setFirst] = useState<PageSize>()

  useEffect(() => {
    let ended = false
    pdf.getPage(1).then(
      (page) => {
        const { width, height } = page.getViewport({ scale: 1 })
        if (!ended) setFirst({ width, height })
      },
      (error) => {
        // The document was closed meanwhile.
        if (!ended) throw error
      },
    )
    return () => {
      ended = true
    }
  }, [pdf])

  return (
    <div ref={setRoom} className="flex flex-col gap-4">
      {width > 0 &&
        first &&
        Array.from({ length: pdf.numPages }, (_, i) => (
          <PdfPage
            // biome-ignore lint/suspicious/noArrayIndexKey: pages have no other name than their number
            key={i}
            pdf={pdf}
            number={i + 1}
            width={width}
            expected={first}
            renderOverlay={renderPageOverlay}
          />
        ))}
    </div>
  )
}
