import { TableProperties } from 'lucide-react'
import { useSignedFile } from '#core/richText/blocks/media/useSignedFile.ts'
import { readerViews } from '#core/richText/blocks/readerViews.tsx'
import type { NodeViews } from '#core/richText/RichText.tsx'
import { readText } from '#lib/read.ts'
import { LinkedPage } from './PageLinkViews.tsx'

const pageIn = (attrs: Record<string, unknown> | undefined) => readText(attrs?.pageId, '')

/** Pages as their own workspace reads them where they can't be changed. */
export const noteViews: NodeViews = {
  ...readerViews(useSignedFile),
  pageLink: ({ attrs }) => <LinkedPage pageId={pageIn(attrs)} />,
  pageMention: ({ attrs }) => <LinkedPage pageId={pageIn(attrs)} isInline />,
  inlineDatabase: () => (
    <p className="flex items-center gap-2 text-muted-foreground">
      <TableProperties aria-hidden className="size-4" /> Table
    </p>
  ),
}
