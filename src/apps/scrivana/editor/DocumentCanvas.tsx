import type { Editor } from '@tiptap/core'
import { type ComponentType, type CSSProperties, useEffect, useState } from 'react'
import { mediaStore } from '#core/richText/blocks/media/uploads.ts'
import type { TextKeeper } from '#core/richText/keeping/keepText.ts'
import { useEditorShortcuts } from '#core/richText/keys/useEditorShortcuts.ts'
import { RichTextEditor } from '#core/richText/RichTextEditor.tsx'
import { insertFormField } from '#core/richText/signing/formFieldDrop.ts'
import { cn } from '#core/ui/cn.ts'
import { useWidth } from '#core/ui/useWidth.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import { fillIn } from '#lib/richText/fillIn.ts'
import { useOpenDocument } from '../frame/openDocument.ts'
import { useScrivanaOverlayContext } from '../frame/overlayContext.ts'
import type { PageFrameProps } from './DocumentEditor.tsx'
import { documentKit } from './documentKit.ts'
import { pageGap, pageGeometry } from './pageGeometry.ts'
import type { Pages } from './pages/usePages.ts'
import { usePaperFont } from './pages/usePaperFont.ts'
import { ReadingText } from './ReadingText.tsx'
import './page.css'

interface PageTextProps {
  keeper: TextKeeper
  isEditable: boolean
  onEditorReady: (editor: Editor | undefined) => void
}

interface DocumentCanvasProps extends Omit<PageTextProps, 'isEditable'> {
  /** Draws each page below the text; without it, the text has one that grows. */
  Page?: ComponentType<PageFrameProps>
  pages: Pages
}

const isBlank = ({ content = [] }: RichDocument) =>
  content.every(({ type, content: words }) => type === 'paragraph' && !words?.length)

/** A line of some sixty letters. */
const readableWidth = 460

/** The page, as wide as its paper and as long as its text. */
export function DocumentCanvas({ keeper, onEditorReady, Page, pages }: DocumentCanvasProps) {
  const { document, isEditable, values, branding } = useOpenDocument()
  const { zoom, conditionalPreview } = useScrivanaOverlayContext()
  const { width, height, margin } = pageGeometry(document)
  const [canvas, setCanvas] = useState<HTMLDivElement | null>(null)
  // Zoom only enlarges the page: its lines break where they did.
  const room = (useWidth(canvas) || Number.POSITIVE_INFINITY) - 32
  const pageWidth = Page ? width : Math.min(width, room)
  // Beside open panels the text keeps its width for as long as there is margin to give.
  const pageMargin = Page
    ? margin.pixels
    : Math.min(margin.pixels, Math.max(24, (pageWidth - readableWidth) / 2))
  const font = usePaperFont(branding.font_family === 'serif' ? 'serif' : 'sans', Boolean(Page))
  const isPaged = Page && !conditionalPreview
  return (
    <div
      ref={setCanvas}
      className="document-canvas min-w-0 flex-1 overflow-auto bg-muted/60 p-[16px] dark:bg-background"
    >
      <div
        className={cn(
          'document-page',
          isPaged && 'light',
          branding.font_family === 'serif' && 'is-serif',
          isPaged && 'is-paged',
        )}
        style={
          {
            '--page-width': `${pageWidth}px`,
            '--page-height': `${isPaged ? pages.count * (height + pageGap) - pageGap : height}px`,
            '--page-margin': `${pageMargin}px`,
            '--page-zoom': zoom / 100,
            '--document-heading': branding.primary_color,
            '--document-link': branding.accent_color,
            ...(font && { '--page-font': font }),
          } as CSSProperties
        }
      >
        {isPaged && (
          <div aria-hidden className="document-sheets">
            {Array.from({ length: pages.count }, (_, n) => (
              <Page
                // biome-ignore lint/suspicious/noArrayIndexKey: a page is known by its number.
                key={n}
                pageNumber={n + 1}
                totalPages={pages.count}
                width={width}
                height={height}
                margin={margin.pixels}
                isActive={pages.current === n + 1}
                header={branding.company_name || undefined}
              />
            ))}
          </div>
        )}
        {document.watermark && (
          <div aria-hidden className="document-watermark">
            <span>{document.watermark}</span>
          </div>
        )}
        {conditionalPreview && (
          <ReadingText label="Preview" content={fillIn(keeper.content(), values)} />
        )}
        <div hidden={conditionalPreview}>
          <PageText keeper={keeper} isEditable={isEditable} onEditorReady={onEditorReady} />
        </div>
      </div>
    </div>
  )
}

function PageText({ keeper, isEditable, onEditorReady }: PageTextProps) {
  const { document } = useOpenDocument()
  const [content] = useState(keeper.content)
  const [files] = useState(() => mediaStore(document.workspace_id))
  const [editor, setEditor] = useState<Editor>()
  const { custom: shortcuts } = useEditorShortcuts()
  useEffect(() => (editor ? keeper.follow(editor) : undefined), [editor, keeper])
  useEffect(() => {
    onEditorReady(editor)
    return () => onEditorReady(undefined)
  }, [editor, onEditorReady])
  useEffect(() => {
    keeper.catchUp(document.content_revision).catch(() => {
      // The next change of the document, or the next save, brings it in.
    })
  }, [keeper, document.content_revision])
  return (
    <RichTextEditor
      isPage
      hideBubbleToolbar
      enableDragHandles
      shortcuts={shortcuts}
      {...files}
      onFormFieldDrop={(position, field) => editor && insertFormField(editor, position, field)}
      kit={documentKit}
      toolbar={false}
      content={content}
      // Whoever opens an empty page has come to write.
      autofocus={isEditable && !document.record_id && isBlank(content)}
      editable={isEditable}
      label="Document text"
      placeholder={isEditable ? 'Start typing your document...' : ''}
      onEditorReady={setEditor}
    />
  )
}
