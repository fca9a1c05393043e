/*
 * Asks the AI function for two things: a draft from notes, and subject lines for the blocks
 * already written. The draft is streamed and parsed again as it grows, so its preview fills up
 * while it runs. Results stay in this sheet until someone clicks. Taking over a draft hands
 * subject and blocks to the caller and closes the sheet, while choosing a subject line leaves it
 * open.
 */
import { useState } from 'react'
import { AiButton } from '#core/ai/AiButton.tsx'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { readAnswer } from '#core/ai/readAnswer.ts'
import { useAiCall } from '#core/ai/useAiCall.ts'
import { callFunction, openFunction } from '#core/data/functions.ts'
import { Button } from '#core/ui/Button.tsx'
import { DialogBody, Sheet } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { plainText } from '#lib/marketing/blockText.ts'
import type { EmailBlock } from '#lib/marketing/emailBlocks.ts'
import { type NewsletterDraft, readDraft } from '#lib/marketing/readDraft.ts'

interface StudioDialogProps {
  workspaceId: string
  /**
   * Only read, as the source for subject lines. New blocks go back through onDraft.
   */
  blocks: readonly EmailBlock[]
  onSubject: (subject: string) => void
  onDraft: (subject: string, blocks: EmailBlock[]) => void
  onClose: () => void
}

/**
 * Puts the heading first, then one block per paragraph, then the button, and skips a heading or
 * button that is empty. A heading, three paragraphs and a button make five blocks. Each gets a new
 * id, so adding the same draft twice doesn't produce blocks with equal ids.
 */
const blocksOf = ({ heading, paragraphs, button }: NewsletterDraft): EmailBlock[] =>
  [
    ...(heading ? [{ type: 'header', content: { text: heading } }] : []),
    ...paragraphs.map((text) => ({ type: 'text', content: { text } })),
    ...(button ? [{ type: 'button', content: { text: button, url: '', color: '#e11d48' } }] : []),
  ].map((block) => ({ ...block, id: crypto.randomUUID() }))

/** Subject lines for what is written, or a first draft from a few notes. Nothing is taken over unasked. */
export function StudioDialog({
  workspaceId,
  blocks,
  onSubject,
  onDraft,
  onClose,
}: StudioDialogProps) {
  const [notes, setNotes] = useState('')
  // Answers in one piece, unlike the draft. The signal is passed on so that a running request can
  // be aborted.
  const subjects = useAiCall(async (text: string, signal) => {
    const body = { workspace_id: workspaceId, task: 'subjects', text } as const
    return (await callFunction('heraldo-ai', body, signal)).result
  })
  /** The draft as far as it has come. */
  const [drafted, setDrafted] = useState('')
  // Opens the response as a stream. The callback stores the text so far in drafted, and the value
  // returned at the end becomes draft.result.
  const draft = useAiCall(async (text: string, signal) => {
    const body = { workspace_id: workspaceId, task: 'draft', text } as const
    const response = await openFunction('heraldo-ai', body, signal)
    return readAnswer(response, (answer) => setDrafted(answer.text))
  })
  // The blocks as plain text, which is what gets sent for subject lines. When it is empty, that
  // button is disabled.
  const written = plainText(blocks)
  // A later try that fails leaves the last draft.
  const shown = draft.isRunning ? drafted : (draft.result?.text ?? drafted)
  // Runs on unfinished text too, so subject, paragraphs or button may still be missing. That is
  // why the button for adding the draft is disabled while it runs.
  const found = shown ? readDraft(shown) : undefined
  // The function also answers other tasks, so the check for "subjects" narrows the type before the
  // list is read. Without a result the list is empty and no suggestions are drawn.
  const suggested = subjects.result && 'subjects' in subjects.result ? subjects.result.subjects : []
  return (
    <Sheet open onOpenChange={onClose} title="AI Studio">
      <DialogBody>
        <AiNotice error={draft.error} onRetry={draft.again} />
        <Field label="Notes" help="What it is about, for whom, and what they should do.">
          <Textarea rows={5} value={notes} onChange={({ target }) => setNotes(target.value)} />
        </Field>
        <AiButton call={draft} disabled={!notes.trim()} onClick={() => draft.run(notes)}>
          Write a draft
        </AiButton>
        {found && (
          <div className="flex flex-col gap-2 rounded-lg border p-3">
            {found.subject && (
              <p className="text-muted-foreground text-xs">Subject: {found.subject}</p>
            )}
            <p className="font-medium">{found.heading}</p>
            {found.paragraphs.map((text) => (
              <p key={text}>{text}</p>
            ))}
            {found.button && (
              <p className="text-muted-foreground text-xs">Button: {found.button}</p>
            )}
            <Button
              variant="outline"
              disabled={draft.isRunning}
              onClick={() => {
                // The parsed draft is turned into blocks only now, on the click, so ids aren't
                // made anew on each render of the preview.
                onDraft(found.subject, blocksOf(found))
                onClose()
              }}
            >
              Add it to the email
            </Button>
          </div>
        )}
        <AiButton
          variant="outline"
          call={subjects}
          disabled={!written}
          onClick={() => subjects.run(written)}
        >
          Suggest subject lines
        </AiButton>
        <AiNotice call={subjects} />
        {suggested.map((subject) => (
          <Button
            key={subject}
            variant="ghost"
            className="justify-start"
            onClick={() => onSubject(subject)}
          >
            {subject}
          </Button>
        ))}
      </DialogBody>
    </Sheet>
  )
}
