import { type NodeViewProps, NodeViewWrapper } from '@tiptap/react'
import { Bookmark as BookmarkIcon } from 'lucide-react'
import { useState } from 'react'
import { safeLink } from '#lib/richText/safeLink.ts'
import { Bookmark } from './Bookmark.tsx'
import { LinkForm } from './media/LinkForm.tsx'

export function BookmarkView({ node, editor, updateAttributes }: NodeViewProps) {
  const [isRefused, setRefused] = useState(false)
  const keep = (typed: string) => {
    const url = safeLink(typed)
    setRefused(!url)
    if (url) updateAttributes({ url })
    return url !== undefined
  }
  return (
    <NodeViewWrapper contentEditable={false} className="my-2">
      {node.attrs.url || !editor.isEditable ? (
        <Bookmark attributes={node.attrs} />
      ) : (
        <div className="rounded-lg border border-input/60 border-dashed bg-muted/50 p-3">
          <div className="flex flex-wrap items-center gap-3">
            <BookmarkIcon aria-hidden className="size-5 text-muted-foreground" />
            <span className="min-w-32 flex-1 font-medium">Add a bookmark</span>
            <LinkForm label="Address" action="Add" onLink={keep} />
          </div>
          {isRefused && (
            <p role="alert" className="m-0! mt-2! text-destructive text-xs">
              Enter a web address.
            </p>
          )}
        </div>
      )}
    </NodeViewWrapper>
  )
}
