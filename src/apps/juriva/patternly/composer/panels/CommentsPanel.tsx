/*
 * Narrows the template's comments to those about one section, or shows all of them, and hands the
 * result to the shared Discussion as an ordinary comment list. A thread's quote holds a section
 * id, which is swapped for the section's title before display.
 */
import { useMemo } from 'react'
import { type CommentList, threadsOf } from '#core/talk/comments.ts'
import { Discussion } from '#core/talk/Discussion.tsx'
import { usePatternly } from '../../parts/usePatternly.ts'
import type { PanelProps } from '../ComposerPanel.tsx'

/** What colleagues say about the template, or about one of its sections. */
export function CommentsPanel({ text, comments: all, aboutSection, onAboutSection }: PanelProps) {
  const { userId, isAdmin } = usePatternly()
  const titles = useMemo(
    () => new Map(text.sections.map(({ id, title }) => [id, title || 'Untitled section'])),
    [text.sections],
  )
  const list = useMemo((): CommentList => {
    // Ids of the threads to show. Only first comments are tested, as the section is looked up in
    // their quote.
    const threads = new Set(
      all.topLevel
        .filter(({ quote }) => !aboutSection || quote === aboutSection)
        .map(({ id }) => id),
    )
    // A reply is kept by its parent's id, a first comment by its own. Replies lose their quote;
    // first comments get a title for it.
    const comments = all.comments
      .filter(({ id, parentId }) => threads.has(parentId ?? id))
      .map(({ quote, ...comment }) => ({
        ...comment,
        ...(quote && !comment.parentId && { quote: titles.get(quote) ?? 'A section that is gone' }),
      }))
    // Order matters: the narrowed comments and their threads must come after the spread of all, or
    // the full lists would win.
    return {
      ...all,
      comments,
      ...threadsOf(comments),
      // Files a new comment under the section in view, or under none.
      addComment: (words, parentId) => all.addComment(words, parentId, aboutSection),
    }
  }, [all, aboutSection, titles])
  return (
    <Discussion
      list={list}
      isTitled={false}
      hint="Ask, propose, object. A section’s sign opens what is said about it."
      passage={
        aboutSection
          ? {
              text: titles.get(aboutSection) ?? 'A section that is gone',
              onClear: () => onAboutSection(undefined),
            }
          : undefined
      }
      look={{ hasMentions: true }}
      mayDelete={({ authorId }) => isAdmin || authorId === userId}
    />
  )
}
