/*
 * Lets somebody search the canned responses and choose one. PickerList gets the responses, the
 * search and the look of a row, and the choice goes back to the caller as text and id; inserting
 * it and counting its use are the caller's work. Responses without a category stand under
 * "General".
 */
import { FileText } from 'lucide-react'
import type { CannedResponse } from '../records/replyTools.ts'
import { PickerList } from './PickerList.tsx'

/** Those whose title, text, shortcut or category hold what was typed. */
export function findResponses(
  responses: readonly CannedResponse[],
  search: string,
): readonly CannedResponse[] {
  // Both sides are lowercased, so "REF" finds "Refund". An empty search gives back the same list,
  // and a missing shortcut or category counts as no match.
  const text = search.toLowerCase()
  return text
    ? responses.filter(({ title, content, shortcut, category }) =>
        [title, content, shortcut, category].some((each) => each?.toLowerCase().includes(text)),
      )
    : responses
}

interface CannedResponsePickerProps {
  responses: readonly CannedResponse[]
  onInsert: (content: string, id: string) => void
}

/** Puts a prepared answer into the text. */
export const CannedResponsePicker = ({ responses, onInsert }: CannedResponsePickerProps) => (
  <PickerList
    icon={FileText}
    label="Templates"
    hint="Insert canned response"
    placeholder="Search templates..."
    items={responses}
    find={findResponses}
    empty={(hasItems) => (hasItems ? 'No matching templates' : 'No templates created yet')}
    groupOf={({ category }) => category || 'General'}
    renderItem={({ title, shortcut, content }) => (
      <>
        <span className="flex items-center gap-2">
          <span className="min-w-0 flex-1 truncate font-medium">{title}</span>
          {shortcut && <code className="text-muted-foreground text-xs">/{shortcut}</code>}
        </span>
        <span className="line-clamp-2 text-muted-foreground text-xs">{content}</span>
      </>
    )}
    onChoose={({ content, id }) => onInsert(content, id)}
  />
)
