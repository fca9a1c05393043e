/*
 * Lists the summaries of one transcript and lets those who may edit ask an AI function for
 * another. The chosen kind and the wish go to `gatheron-summarize`; its answer isn't put into the
 * list, but the summaries table is refreshed and `summaries.useList` brings the rows. Each row
 * becomes a card with a draft of its own, so editing one leaves the others alone. A save hands
 * over the row as it was when the edit began, not as it is by then.
 */
import { Trash2 } from 'lucide-react'
import { useState } from 'react'
import { AiButton } from '#core/ai/AiButton.tsx'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { useAiCall } from '#core/ai/useAiCall.ts'
import { callFunction } from '#core/data/functions.ts'
import { refreshTables } from '#core/data/queries.ts'
import { useDirtyFlag } from '#core/frame/UnsavedChangesGuard.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { copyText } from '#core/ui/copyText.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { type SummaryKind, summaryKinds, summaryLabel } from '#lib/recordings/summaryKinds.ts'
import { saveSummary, summaries, type TranscriptSummary } from '../records/transcripts.ts'

/**
 * `Object.entries` gives its keys as plain strings, hence the cast back to `SummaryKind`. Worked
 * out once for the module, as the kinds don't depend on props.
 */
const kinds = Object.entries(summaryKinds).map(([value, { label }]) => ({
  value: value as SummaryKind,
  label,
}))

/** What a meeting comes to. People's own words in a summary stay, whatever is asked for later. */
export function SummaryPanel({
  transcriptId,
  canEdit,
}: {
  transcriptId: string
  canEdit: boolean
}) {
  const { rows } = summaries.useList(transcriptId)
  const [kind, setKind] = useState<SummaryKind>('overview')
  const [wish, setWish] = useState('')
  // Kind and wish travel as an argument instead of being read from state, so the message names
  // what was asked for even if somebody picks another kind while the call runs. An empty wish is
  // sent as null.
  const call = useAiCall(
    (asked: { kind: SummaryKind; wish: string }, signal) =>
      callFunction(
        'gatheron-summarize',
        {
          transcript_id: transcriptId,
          summary_type: asked.kind,
          custom_instructions: asked.wish || null,
        },
        signal,
      ),
    (_, asked) => {
      toast.success(`${summaryLabel(asked.kind)} generated`)
      void refreshTables(['gatheron_summaries'])
    },
  )
  return (
    <div className="flex flex-col gap-3">
      {canEdit && (
        <div className="flex flex-wrap gap-2">
          <Select
            aria-label="Kind"
            className="w-40"
            value={kind}
            onValueChange={setKind}
            options={kinds}
          />
          <Input
            aria-label="A wish for it"
            className="min-w-40 flex-1"
            maxLength={2000}
            placeholder="What should it mind? (optional)"
            value={wish}
            onValueChange={setWish}
          />
          <AiButton call={call} onClick={() => call.run({ kind, wish })}>
            Sum up
          </AiButton>
        </div>
      )}
      <AiNotice call={call} />
      {rows.length === 0 && <p className="text-muted-foreground">Nothing is summed up yet.</p>}
      {rows.map((summary) => (
        <SummaryCard key={summary.id} summary={summary} canEdit={canEdit} />
      ))}
    </div>
  )
}

function SummaryCard({ summary, canEdit }: { summary: TranscriptSummary; canEdit: boolean }) {
  const { shortMoment } = useNotation()
  // Undefined means that nobody is editing, while an empty string is a draft whose text was wiped.
  // That is why the checks below compare with undefined and don't just test for truth.
  const [text, setText] = useState<string>()
  /** As it was when somebody began to write. */
  const [opened, setOpened] = useState(summary)
  // Draft and starting point are taken from the same row, so a later refresh of `summary` can't
  // shift what the draft is compared with.
  const edit = () => {
    setOpened(summary)
    setText(summary.content)
  }
  // Opening the editor isn't a change yet, and typing the old text back ends the warning. With
  // "abc" opened, "abcd" counts as unsaved and "abc" again doesn't. The id in the name keeps
  // several open cards apart.
  useDirtyFlag(
    `gatheron-summary ${summary.id}`,
    text !== undefined && text !== opened.content,
    'A summary that you are editing isn’t saved yet.',
  )
  const remove = async () => {
    const agreed = await confirm({
      title: 'Delete this summary?',
      description: summary.is_edited
        ? 'What people have changed in it is gone, too.'
        : 'Another one can be made at any time.',
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (agreed) await summaries.remove(summary.id)
  }
  // The draft is dropped only after the save has come through. Should `saveSummary` throw, the
  // last line isn't reached and the text stays in the editor.
  const save = async () => {
    if (text === undefined) return
    await saveSummary(opened, text)
    setText(undefined)
  }
  // Reading and copying use the row as it is now; only the text area shows the draft. Cancel just
  // forgets the draft, so whatever has reached the row in the meantime appears.
  return (
    <Card className="flex flex-col gap-2">
      <div className="flex items-center gap-2">
        <p className="font-medium">{summaryLabel(summary.summary_type)}</p>
        {summary.is_edited && <Badge>Edited</Badge>}
        <span className="text-muted-foreground text-xs">{shortMoment(summary.updated_at)}</span>
        <span className="ml-auto flex gap-1">
          <Button variant="ghost" size="sm" onClick={() => copyText(summary.content)}>
            Copy
          </Button>
          {canEdit && text === undefined && (
            <Button variant="ghost" size="sm" onClick={edit}>
              Edit
            </Button>
          )}
          {canEdit && <IconButton icon={Trash2} label="Delete" size="icon-sm" onClick={remove} />}
        </span>
      </div>
      {text === undefined ? (
        <p dir="auto" className="wrap-anywhere whitespace-pre-wrap">
          {summary.content}
        </p>
      ) : (
        <>
          <Textarea
            autoFocus
            dir="auto"
            aria-label="Summary"
            className="max-h-none"
            value={text}
            onChange={({ target }) => setText(target.value)}
          />
          <div className="flex justify-end gap-2">
            <Button variant="ghost" size="sm" onClick={() => setText(undefined)}>
              Cancel
            </Button>
            <Button size="sm" onClick={save}>
              Save
            </Button>
          </div>
        </>
      )}
    </Card>
  )
}
