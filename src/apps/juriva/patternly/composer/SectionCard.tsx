/*
 * Draws one section as a card: a header with its title, badges and actions, and below it the body,
 * which is an editor only while the card is open. The card doesn't keep the section itself; typing
 * in the title or the body calls onChange with just the part that changed. Focus in either opens
 * the card through onFocus, and focus that leaves the whole card is told through onLeave. What it
 * does keep is the editor, for the field menu, and the place of the last press, for the caret.
 */
import type { Editor } from '@tiptap/core'
import { MessageSquare, PenLine, Sparkles, Trash2 } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import type { Present } from '#core/talk/presence.ts'
import { InsertFieldMenu } from '#core/templates/InsertFieldMenu.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import type { TemplateSection } from '#lib/templates/sections.ts'
import type { VariableRegistry } from '#lib/templates/variable.ts'
import { SectionText } from './SectionText.tsx'

/**
 * The section is null while that person is in none.
 */
export type Writer = Present<{ section: string | null }>

interface SectionCardProps {
  section: TemplateSection
  handle: ReactNode
  registry: VariableRegistry
  /** Colleagues who are in this section. */
  others: readonly Writer[]
  /**
   * Zero leaves just the icon on the button, without a number.
   */
  commentCount: number
  isOpen: boolean
  onFocus: () => void
  /** The keyboard went elsewhere, so colleagues may write here. */
  onLeave: () => void
  /**
   * Gets only what changed, such as a title alone; the owner of the list merges it into the
   * section.
   */
  onChange: (changed: Partial<TemplateSection>) => void
  onRemove: () => void
  onComments: () => void
  /**
   * Without it the button for drafting isn't shown.
   */
  onDraft?: () => void
}

/** One section: its title and what it says. */
export function SectionCard({
  section,
  handle,
  registry,
  others,
  commentCount,
  isOpen,
  onFocus,
  onLeave,
  onChange,
  onRemove,
  onComments,
  onDraft,
}: SectionCardProps) {
  // Filled by SectionText once its editor is ready. It isn't cleared when the card closes, so the
  // field menu asks for isOpen as well, or it would work on an editor that is gone.
  const [editor, setEditor] = useState<Editor>()
  const [pressedAt, setPressedAt] = useState<{ left: number; top: number }>()
  // Names the card and its buttons for screen readers, so a section without a title can still be
  // told from its surroundings.
  const name = section.title || 'Untitled section'
  return (
    <section
      aria-label={name}
      onBlur={({ currentTarget, relatedTarget }) => {
        // Blur bubbles in React, so this also runs when the focus goes from the title to the body.
        // Only a target outside the card counts as leaving. If nothing takes the focus, the target
        // is null, contains gives false, and that counts as leaving too.
        if (!currentTarget.contains(relatedTarget)) onLeave()
      }}
      className={cn(
        'group/section rounded-lg border bg-card transition-colors',
        isOpen && 'border-ring',
      )}
    >
      <header className="flex min-h-10 items-center gap-1 border-b py-1 pr-1.5 pl-1">
        {handle}
        <input
          dir="auto"
          aria-label="Section title"
          value={section.title}
          maxLength={500}
          placeholder="Section title"
          onFocus={onFocus}
          onChange={({ target }) => onChange({ title: target.value })}
          className="h-7 min-w-0 flex-1 rounded-sm bg-transparent px-1.5 font-medium outline-none focus:bg-field"
        />
        {section.clause_id && <Badge tone="outline">Clause</Badge>}
        {others.length > 0 && (
          <Badge tone="warning">
            <PenLine aria-hidden className="size-3" />
            {others.map(({ displayName }) => displayName).join(', ')}
          </Badge>
        )}
        {isOpen && editor && <InsertFieldMenu editor={editor} registry={registry} />}
        {onDraft && (
          <IconButton icon={Sparkles} size="icon-sm" label="Draft with AI" onClick={onDraft} />
        )}
        <button
          type="button"
          aria-label={`Comments on ${name}`}
          onClick={onComments}
          className="flex h-7 items-center gap-1 rounded-sm px-1.5 text-muted-foreground text-xs hover:bg-accent"
        >
          <MessageSquare aria-hidden className="size-3.5" />
          {commentCount > 0 && commentCount}
        </button>
        <IconButton icon={Trash2} size="icon-sm" label={`Remove ${name}`} onClick={onRemove} />
      </header>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the editor within takes the keyboard once it is there. */}
      <div
        className={cn('px-5 py-3.5', !isOpen && 'cursor-text')}
        tabIndex={isOpen ? undefined : 0}
        onFocus={onFocus}
        onPointerDown={({ clientX, clientY }) => {
          // A press comes before the focus that it causes, so the place is known by the time
          // onFocus opens the card and the editor looks for its caret. Once open, the editor
          // places the caret by itself.
          if (!isOpen) setPressedAt({ left: clientX, top: clientY })
        }}
      >
        <SectionText
          value={section.content}
          label={name}
          pressedAt={pressedAt}
          isOpen={isOpen}
          onEditor={setEditor}
          onChange={(content) => onChange({ content })}
        />
      </div>
    </section>
  )
}
