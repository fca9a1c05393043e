import type { Editor } from '@tiptap/core'
import { MessageSquare } from 'lucide-react'
import { useState } from 'react'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SidePanel } from '../../frame/SidePanel.tsx'
import { DocumentCommentCard } from './DocumentCommentCard.tsx'
import { DocumentCommentComposer } from './DocumentCommentComposer.tsx'
import { goToPassage } from './passage.ts'
import { type DocumentComment, useDocumentComments } from './useDocumentComments.ts'

interface DocumentCommentsPanelProps {
  documentId: string
  editor: Editor | undefined
  open: boolean
  onClose: () => void
  /** Within another panel that has the title and the way to close it. */
  embedded?: boolean
}

/** What colleagues say about the document, and about which words of it. */
export function DocumentCommentsPanel({ open, ...props }: DocumentCommentsPanelProps) {
  return open ? <OpenPanel key={props.documentId} {...props} /> : null
}

function OpenPanel({
  documentId,
  editor,
  onClose,
  embedded,
}: Omit<DocumentCommentsPanelProps, 'open'>) {
  const { user } = useAuth()
  const { comments, query, addComment, reply, resolve, deleteComment } =
    useDocumentComments(documentId)
  const [newComment, setNewComment] = useState('')
  const [replyingTo, setReplyingTo] = useState<string>()
  const [replyText, setReplyText] = useState('')
  const [showResolved, setShowResolved] = useState(false)
  const resolvedCount = comments.filter(({ isResolved }) => isResolved).length
  const unresolvedCount = comments.length - resolvedCount
  const visible = comments.filter(({ isResolved }) => showResolved || !isResolved)

  const goTo = ({ quote, range }: DocumentComment) => {
    if (editor && range) goToPassage(editor, { ...range, text: quote ?? '' })
  }
  const content = (
    <div className="flex flex-col gap-3">
      {embedded && unresolvedCount > 0 && (
        <p className="text-muted-foreground text-xs">{unresolvedCount} unresolved</p>
      )}
      <DocumentCommentComposer
        editor={editor}
        newComment={newComment}
        onNewCommentChange={setNewComment}
        onAddComment={async () => {
          if (await addComment(newComment, editor)) setNewComment('')
        }}
        showResolved={showResolved}
        onToggleShowResolved={() => setShowResolved(!showResolved)}
        resolvedCount={resolvedCount}
      />
      <QueryView query={query} failure="The comments could not be loaded.">
        {() =>
          visible.length === 0 ? (
            <EmptyHint
              icon={MessageSquare}
              title="No comments yet"
              hint="Select the words that you mean, then write what you think of them."
            />
          ) : (
            visible.map((comment) => (
              <DocumentCommentCard
                key={comment.id}
                comment={comment}
                userId={user?.id}
                replyingTo={replyingTo}
                replyText={replyText}
                onSetReplyingTo={setReplyingTo}
                onReplyTextChange={setReplyText}
                onReply={async (id) => {
                  if (!(await reply(id, replyText))) return
                  setReplyText('')
                  setReplyingTo(undefined)
                }}
                onResolve={resolve}
                onDelete={deleteComment}
                onGoToComment={goTo}
              />
            ))
          )
        }
      </QueryView>
    </div>
  )
  if (embedded) return content
  return (
    <SidePanel title="Comments" extra={unresolvedCount || null} onClose={onClose} className="w-80">
      {content}
    </SidePanel>
  )
}
