/*
 * Shows what belongs to the active segment under four tabs: help, review, history and context. It
 * keeps no state itself. The tab and the data come from the caller, and what somebody does in a
 * panel becomes a call on the editor, such as fix, insert, put or goTo, or one of the callbacks.
 * Whether a panel may change the translation is decided here once and passed down, mostly by
 * leaving its handler out.
 */
import { X } from 'lucide-react'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { sentenceList } from '#lib/text.ts'
import { MatchCards } from '../memory/MatchCards.tsx'
import type { TmMatch } from '../memory/matches.ts'
import { IssueList } from '../qa/IssueList.tsx'
import type { QaIssue } from '../qa/runQaChecks.ts'
import type { Segment } from '../records/segments.ts'
import type { TermMatch } from '../terms/findTerms.ts'
import { TermChips } from '../terms/TermChips.tsx'
import { ConfidencePanel } from './ConfidencePanel.tsx'
import { ContextPanel } from './ContextPanel.tsx'
import { HistoryPanel } from './HistoryPanel.tsx'
import { type ModelCall, ModelProposal } from './ModelProposal.tsx'
import { ReviewPanel } from './ReviewPanel.tsx'
import { SegmentNotes } from './SegmentNotes.tsx'
import { TagChips } from './TagChips.tsx'
import type { Editor } from './useEditor.ts'
import { WordAlignment } from './WordAlignment.tsx'

/**
 * Has to name the same values as the list of tabs below, since what is picked there goes to onTab
 * as a SideTab.
 */
export type SideTab = 'help' | 'review' | 'history' | 'context'

/**
 * as const keeps the values as literals instead of plain strings. It also makes the list readonly,
 * which is why a copy is handed to the control.
 */
const tabs = [
  { value: 'help', label: 'Help' },
  { value: 'review', label: 'Review' },
  { value: 'history', label: 'History' },
  { value: 'context', label: 'Context' },
] as const

interface SidePanelProps {
  tab: SideTab
  onTab: (tab: SideTab) => void
  onClose: () => void
  active: Segment
  editor: Editor
  matches: readonly TmMatch[]
  terms: readonly TermMatch[]
  issues: readonly QaIssue[]
  /**
   * The checks that ended without a result. They are named in a warning at the foot of the help
   * tab, and an empty list shows none.
   */
  slowRules: readonly string[]
  model: ModelCall
  onAsk: () => void
  /**
   * MatchCards reports the text first and the match second; the order is turned round on the way
   * here.
   */
  onApplyMatch: (match: TmMatch, text?: string) => unknown
  canEdit: boolean
  isAdmin: boolean
  /**
   * Needed by the review tab alone, as is isAdmin.
   */
  userId: string
}

/** What helps with the segment in front. In a narrow window it stands below the segments. */
export function SidePanel({ tab, onTab, onClose, active, editor, ...props }: SidePanelProps) {
  // Everything that is merely passed on to the panels; the props named in the signature also serve
  // the frame around them.
  const {
    matches,
    terms,
    issues,
    slowRules,
    model,
    onAsk,
    onApplyMatch,
    canEdit,
    isAdmin,
    userId,
  } = props
  // Stricter than canEdit, because a locked segment keeps its words: fixes, matches, terms, tags,
  // proposals and restoring are switched off for it. Notes and the review go by canEdit, so they
  // stay open on a locked segment.
  const canWrite = canEdit && active.status !== 'locked'
  // The body has the segment's id as its key, so another segment mounts the panels anew and
  // nothing half done in one, such as the draft of a note, shows up under the next. Only the panel
  // of the current tab is mounted, so changing tabs drops its local state as well. Text that comes
  // from a proposal or from the history is put with its own revision_type, 'mt' or 'revert'.
  return (
    <aside
      aria-label="About the segment"
      className="flex w-80 shrink-0 flex-col border-l bg-card max-lg:h-56 max-lg:w-auto max-lg:border-t max-lg:border-l-0"
    >
      <header className="flex items-center gap-1 border-b px-3 py-2">
        <SegmentedControl
          label="What is shown"
          options={[...tabs]}
          value={tab}
          onValueChange={onTab}
        />
        <IconButton
          icon={X}
          size="icon-sm"
          label="Hide the panel"
          className="ml-auto"
          onClick={onClose}
        />
      </header>
      <div key={active.id} className="flex min-h-0 flex-1 flex-col gap-4 overflow-y-auto p-3">
        {tab === 'help' && (
          <>
            <IssueList
              issues={issues}
              onFix={canWrite ? (issue) => editor.fix(active.id, issue) : undefined}
            />
            <MatchCards
              matches={matches}
              source={active.source_text}
              canApply={canWrite}
              onApply={(text, match) => onApplyMatch(match, text)}
            />
            <TermChips matches={terms} onUse={canWrite ? editor.insert : undefined} />
            {canWrite && <TagChips source={active.source_text} onUse={editor.insert} />}
            {canWrite && (
              <ModelProposal
                segmentId={active.id}
                call={model}
                onAsk={onAsk}
                onApply={(text) => editor.put(active.id, text, { revision_type: 'mt' })}
              />
            )}
            <SegmentNotes segment={active} disabled={!canEdit} onSaveNote={editor.saveNote} />
            <ConfidencePanel segment={active} segments={editor.segments} />
            {slowRules.length > 0 && (
              <Notice tone="warning" title="Some checks took too long">
                {sentenceList(slowRules)} ended without a result. Make the expression simpler.
              </Notice>
            )}
          </>
        )}
        {tab === 'review' && (
          <ReviewPanel segment={active} userId={userId} canEdit={canEdit} isAdmin={isAdmin} />
        )}
        {tab === 'history' && (
          <HistoryPanel
            segment={active}
            onRestore={
              canWrite
                ? (text) => editor.put(active.id, text, { revision_type: 'revert' })
                : undefined
            }
          />
        )}
        {tab === 'context' && (
          <>
            <ContextPanel segments={editor.segments} active={active} onGoTo={editor.goTo} />
            <WordAlignment {...active} />
          </>
        )}
      </div>
    </aside>
  )
}
