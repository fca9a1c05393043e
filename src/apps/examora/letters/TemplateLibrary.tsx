/*
 * Lists the letter templates as cards, narrowed by category, and opens one of two dialogs from
 * them: one edits a template, the other begins a message with it. Which is open is held in two
 * states, a whole letter for the editor and just a key for the message. The editor works on a copy
 * of its own, and what is typed there is stored only through letterEntries, either as the same
 * template or as a duplicate.
 */
import { useQuery } from '@tanstack/react-query'
import { CopyPlus, Mail, Plus, RotateCcw, Send } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { candidateLetters } from '#lib/assessments/candidateLetters.ts'
import { namesIn } from '#lib/fillIn.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import { HueChip } from '../parts/chips.tsx'
import { FilterChips } from '../parts/FilterChips.tsx'
import { useExamora } from '../parts/useExamora.ts'
import { letterEntries, noticeFigures, tryLetter, useLetters } from '../records/messages.ts'
import { LetterFields } from './LetterFields.tsx'
import { WriteDialog } from './WriteDialog.tsx'

/**
 * An id marks a text that the workspace has stored and can delete. Letters without one can still
 * be opened, and saving them passes no id.
 */
type Letter = ReturnType<typeof useLetters>[number]

/** What sends a letter by itself. */
const events: Record<string, { label: string; color: string }> = {
  assessment_invite: { label: 'Candidate Invited', color: '#3b82f6' },
  reminder: { label: 'Reminder Scheduled', color: '#ec4899' },
}

/**
 * What the editor starts from for a new template. Its key is falsy, which the dialog takes as the
 * sign to show a general title, offer no duplicate and make a key at saving.
 */
const blank: Letter = { key: '', name: '', category: 'Follow-up', subject: '', body: '' }

/** All texts for candidates in one list, whoever sends them: people, reminders or rules. */
export function TemplateLibrary() {
  const { workspaceId } = useExamora()
  const letters = useLetters(workspaceId)
  const [category, setCategory] = useState('')
  // The editor is mounted with this letter's key as its React key, so another letter starts with
  // fresh fields instead of the ones typed before.
  const [edited, setEdited] = useState<Letter>()
  // The title's button is stretched over the whole card, so a press anywhere opens the editor. The
  // Use button is positioned too and comes later, which puts it on top; without that its press
  // would open the editor instead.
  const [used, setUsed] = useState<string>()
  const { figure } = useNotation()
  // Undefined until the figures have arrived, and the cards leave out the count until then.
  const { data: figures } = useQuery(noticeFigures(workspaceId))
  // Taken from all letters, not from the shown ones, so the other chips stay while one is chosen.
  // Each category stands once, in the order in which it first appears.
  const categories = [...new Set(letters.map((letter) => letter.category))]
  const shown = letters.filter((letter) => !category || letter.category === category)
  return (
    <>
      <Toolbar>
        <FilterChips
          label="Category"
          value={category}
          // A second press on the chosen one shows all again.
          onValueChange={(next) => setCategory(next === category ? '' : next)}
          options={[
            { value: '', label: 'All' },
            ...categories.map((value) => ({ value, label: value })),
          ]}
        />
        <Button className="ml-auto" onClick={() => setEdited(blank)}>
          <Plus aria-hidden /> New template
        </Button>
      </Toolbar>
      <div className="@container">
        <div className="grid @2xl:grid-cols-2 gap-3">
          {shown.map((letter) => {
            // Only the text is searched for placeholders, not the subject. The card shows the
            // first three, so five names give three and “+2”.
            const names = namesIn(letter.body)
            // Undefined for a letter that no event here sends, and the card then has no chip for
            // it.
            const event = events[letter.key]
            // A letter that the figures do not mention counts as 0. Since the count waits for the
            // figures, a 0 on the card does not mean that they are still loading.
            const { sent = 0 } = figures?.letters.get(letter.key) ?? {}
            return (
              <Card key={letter.key} interactive className="relative flex min-w-0 flex-col gap-2">
                <p className="flex flex-wrap items-center gap-1.5">
                  <Mail aria-label="Email" className="size-4 text-primary" />
                  <HueChip color="var(--primary)">{letter.category}</HueChip>
                  {event && <HueChip color={event.color}>{event.label}</HueChip>}
                </p>
                <h2 className="font-medium">
                  <button
                    type="button"
                    onClick={() => setEdited(letter)}
                    className="text-start after:absolute after:inset-0"
                  >
                    {letter.name}
                  </button>
                </h2>
                <p className="truncate">Subject: {letter.subject}</p>
                <p className="line-clamp-2 text-muted-foreground">{letter.body.slice(0, 100)}...</p>
                <p className="flex flex-wrap gap-1 text-muted-foreground text-xs">
                  {names.slice(0, 3).map((name) => (
                    <code key={name}>{`{{${name}}}`}</code>
                  ))}
                  {names.length > 3 && `+${names.length - 3}`}
                </p>
                <p className="mt-auto flex items-center gap-3 text-muted-foreground text-xs">
                  {figures && <span>{figure(sent)} sent</span>}
                  {letter.updated_at && (
                    <span>Edited {timeAgo(letter.updated_at, new Date())}</span>
                  )}
                  <Button
                    size="sm"
                    variant="outline"
                    className="relative ml-auto"
                    onClick={() => setUsed(letter.key)}
                  >
                    Use
                  </Button>
                </p>
              </Card>
            )
          })}
        </div>
      </div>
      {used && <WriteDialog begin={used} onClose={() => setUsed(undefined)} />}
      {edited && (
        <LetterDialog key={edited.key} letter={edited} onClose={() => setEdited(undefined)} />
      )}
    </>
  )
}

/**
 * Edits one template, new or existing, and can also delete it, duplicate it or send it as a test.
 * Title, deletion and duplicate go by the letter it was opened with, while saving, testing and
 * copying take what is typed.
 */
function LetterDialog({ letter, onClose }: { letter: Letter; onClose: () => void }) {
  const { workspaceId } = useExamora()
  // Copied once when the dialog opens; a letter that changes in the list afterwards does not
  // overwrite what is being typed.
  const [typed, setTyped] = useState(letter)
  // Shared by the test and the duplicate, so while one of them runs both buttons are disabled.
  const [busy, run] = useBusy()
  // A key among candidateLetters belongs to a text that came with the app. Deleting the
  // workspace's version brings that text back, whereas an own template is gone, so the question
  // before it must differ. Object.hasOwn ignores inherited names such as toString.
  const isOwn = !Object.hasOwn(candidateLetters, letter.key)
  return (
    <FormDialog
      title={letter.key ? letter.name : 'New template'}
      submitLabel="Save"
      size="lg"
      className="grid-cols-1"
      onClose={onClose}
      aside={
        letter.id && (
          <Button
            variant="ghost"
            onClick={async () => {
              const isSure = await confirm({
                title: `Delete your text of “${letter.name}”?`,
                description: isOwn
                  ? 'The template goes with it. Letters that were sent stay.'
                  : 'The text that came with the app takes its place. Letters that were sent stay.',
                confirmLabel: 'Delete',
                destructive: true,
              })
              if (!isSure) return
              // The button is drawn only for a letter with an id, which is why the assertion
              // holds. The dialog closes after the removal is through; if it rejects, onClose is
              // not reached.
              await letterEntries.remove(letter.id!)
              onClose()
            }}
          >
            <RotateCcw aria-hidden /> Delete your text
          </Button>
        )
      }
      onSubmit={async () => {
        // Picks the fields to store one by one, so updated_at is not written back.
        const { id, name, category, subject, body } = typed
        // An existing key is kept, since the events, the sent figures and the app's own texts are
        // all found by it. Only a new template gets a random one.
        const key = typed.key || crypto.randomUUID()
        await letterEntries.save(workspaceId, id, { key, name, category, subject, body })
      }}
    >
      <div className="grid grid-cols-2 gap-4">
        <Field label="Name">
          <Input
            required
            value={typed.name}
            onValueChange={(name) => setTyped({ ...typed, name })}
          />
        </Field>
        <Field label="Category">
          <Input
            required
            value={typed.category}
            onValueChange={(category) => setTyped({ ...typed, category })}
          />
        </Field>
      </div>
      <LetterFields letter={typed} onChange={(next) => setTyped({ ...typed, ...next })} />
      <div className="flex flex-wrap gap-2">
        <Button
          size="sm"
          variant="outline"
          title="To your own address, as a candidate would get it"
          disabled={busy || !typed.subject.trim() || !typed.body.trim()}
          onClick={() => run(() => tryLetter(workspaceId, typed))}
        >
          <Send aria-hidden /> Send Test
        </Button>
        {letter.key && (
          <Button
            size="sm"
            variant="outline"
            disabled={busy}
            onClick={() =>
              run(async () => {
                // Copies what is typed, including changes not yet saved. The template it was
                // opened from stays as it was stored.
                const { name, category, subject, body } = typed
                const copy = { name: `${name} (copy)`, category, subject, body }
                // No id and a new key make this an entry of its own. A copy of the invitation
                // therefore has no event chip and begins its own count of sent letters.
                await letterEntries.save(workspaceId, undefined, {
                  key: crypto.randomUUID(),
                  ...copy,
                })
                // Reached only when the copy is stored, so neither the message nor the closing
                // comes after a failed save.
                toast.success('Template duplicated')
                onClose()
              })
            }
          >
            <CopyPlus aria-hidden /> Duplicate
          </Button>
        )}
      </div>
    </FormDialog>
  )
}
