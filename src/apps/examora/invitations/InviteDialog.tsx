/*
 * Collects an assessment, people, a last day and a letter, and makes invitations from them. People
 * come from one of three sources: ids handed in by the parent, candidates ticked in the list, or
 * pasted lines. On submit all three end as a list of candidate ids, pasted people being added as
 * candidates first. The invitations are then made in batches, with the letter included if one is
 * to be sent.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { CheckboxList } from '#core/ui/CheckboxList.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { requireName } from '#core/workspaces/nameWorkspace.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { addDays, localToday } from '#lib/day.ts'
import { plural } from '#lib/text.ts'
import { momentIn } from '#lib/zone.ts'
import { readPeople } from '../candidates/readPeople.ts'
import { type Letter, LetterFields } from '../letters/LetterFields.tsx'
import { useExamora } from '../parts/useExamora.ts'
import { useExamoraAssessments } from '../records/assessments.ts'
import { addCandidates, candidates, findCandidates } from '../records/candidates.ts'
import { createInvitations } from '../records/invitations.ts'
import { mailStatus } from '../records/mailStatus.ts'
import { useLetters } from '../records/messages.ts'
import { useExamoraSettings } from '../settings/useExamoraSettings.ts'

/**
 * Without `assessmentId` nothing is chosen yet and the form cannot be submitted. With
 * `candidateIds` the part that asks for people disappears.
 */
interface InviteDialogProps {
  assessmentId?: string
  /** Who is meant, where that is known. */
  candidateIds?: readonly string[]
  onClose: () => void
}

/** Invites people: those of the list, or a whole column of addresses. */
export function InviteDialog({ assessmentId, candidateIds, onClose }: InviteDialogProps) {
  const { workspaceId } = useExamora()
  const { assessments } = useExamoraAssessments(workspaceId)
  const { settings } = useExamoraSettings()
  const { currentWorkspace } = useWorkspace()
  const { data: mail } = useQuery(mailStatus)
  // The `!` rests on `useLetters` having an entry for this key at each render.
  const usual = useLetters(workspaceId).find(({ key }) => key === 'assessment_invite')!
  const [assessment, setAssessment] = useState(assessmentId ?? '')
  const [from, setFrom] = useState<'list' | 'pasted'>('pasted')
  const [chosen, setChosen] = useState<string[]>([])
  const [pasted, setPasted] = useState('')
  // Three states: undefined is untouched and takes the default from the settings, null is cleared
  // and means no last day, a string is the chosen day. The default replaces undefined alone, so a
  // cleared field stays empty. With 14 days in the settings, an untouched field shows the day two
  // weeks from today.
  const [until = addDays(localToday(), settings.autoCloseAfterDays), setUntil] = useState<
    string | null
  >()
  const [isMailed, setMailed] = useState(true)
  const [isAgain, setAgain] = useState(false)
  // Undefined until somebody edits the letter, so the workspace's own letter still shows if it
  // loads after the dialog has opened.
  const [typed, setTyped] = useState<Letter>()
  const letter = typed ?? usual
  // Read anew at each render, so the count on the button, the error at the field and the submit
  // all work from the same reading.
  const people = readPeople(pasted)
  // Follows the same precedence as `submit`: ids from the parent first, then the list or the
  // pasted lines, whichever is in view.
  const count = candidateIds?.length ?? (from === 'list' ? chosen.length : people.people.length)

  // The order matters: the checks come before anything is written, and people must exist as
  // candidates before they can be invited. An error thrown on the way ends the submit there.
  const submit = async () => {
    if (!settings.companyName) await requireName(currentWorkspace)
    // `chosen` keeps its ticks when the view changes to pasted people, so the branch below has to
    // replace `ids` and not add to them.
    let ids = candidateIds ?? chosen
    if (!candidateIds && from === 'pasted') {
      // One line that cannot be read stops the whole submit, before any of the others are added.
      if (people.problems[0]) throw new Error(people.problems[0])
      // Adding comes before finding: the ids are looked up by address afterwards, which covers new
      // people and those already known alike.
      await addCandidates(workspaceId, people.people)
      ids = await findCandidates(
        workspaceId,
        people.people.map(({ email }) => email),
      )
    }
    // Letters name the day as the workspace has it, wherever their writer is.
    const zone = currentWorkspace?.timezone ?? 'UTC'
    // The chosen day counts to its last second by the workspace's clock. In a zone two hours ahead
    // of UTC, 23:59:59 becomes 21:59:59Z. A cleared day passes through as null.
    const expiresAt = until && new Date(momentIn(zone, until, '23:59:59')).toISOString()
    // At most 500 people in one call: 1200 ids go as 500, 500 and 200. The calls run one after the
    // other, so if one fails, the batches before it are already made and the later ones are not
    // sent.
    for (let i = 0; i < ids.length; i += 500) {
      // With the letter switched off, subject and body are missing from the call altogether, and
      // not sent as empty text.
      await createInvitations({
        assessmentId: assessment,
        candidateIds: ids.slice(i, i + 500),
        expiresAt,
        again: isAgain,
        ...(isMailed && { subject: letter.subject, body: letter.body }),
      })
    }
  }
  // Drafts and active assessments are the ones offered. The warning about the mail server appears
  // once its status is known to be missing, and does not block the submit.
  return (
    <FormDialog
      title="Invite to an assessment"
      submitLabel={count > 0 ? `Invite ${plural(count, 'person', 'people')}` : 'Invite'}
      canSubmit={count > 0 && assessment !== ''}
      size="lg"
      className="grid-cols-1"
      onClose={onClose}
      onSubmit={submit}
    >
      <Field label="Assessment">
        <Select
          required
          placeholder="Choose one"
          value={assessment}
          onValueChange={setAssessment}
          options={assessments
            .filter(({ status }) => status === 'draft' || status === 'active')
            .map(({ id, title }) => ({ value: id, label: title }))}
        />
      </Field>
      {!candidateIds && (
        <>
          <SegmentedControl
            label="Who"
            value={from}
            onValueChange={setFrom}
            options={[
              { value: 'pasted', label: 'Paste people' },
              { value: 'list', label: 'Choose candidates' },
            ]}
          />
          {from === 'list' ? (
            <CandidatePicker chosen={chosen} onChange={setChosen} />
          ) : (
            <Field
              label="People"
              help="One in each line, as a list or a table has them. Those who are known are found by their addresses."
              error={people.problems[0]}
            >
              <Textarea
                rows={6}
                placeholder={'Ada Lovelace, ada@example.com\nGrace Hopper <grace@example.com>'}
                value={pasted}
                onChange={({ target }) => setPasted(target.value)}
              />
            </Field>
          )}
        </>
      )}
      <Field label="They can begin until" optional>
        <DatePicker value={until} onValueChange={setUntil} min={localToday()} />
      </Field>
      <Switch
        label="Also those who have taken it"
        description="Or one of its tests in another assessment: they know its questions, and are left out without this."
        checked={isAgain}
        onCheckedChange={setAgain}
      />
      <Switch
        label="Write to them"
        description="Without a letter, you copy each link yourself. A young workspace reaches some 50 people a day; the others hear of it the day after."
        checked={isMailed}
        onCheckedChange={setMailed}
      />
      {isMailed && mail?.status === 'missing' && (
        <Notice tone="warning" title="No mail server is set up">
          The letters wait until there is one. Until then, copy each link from the invitations.
        </Notice>
      )}
      {isMailed && <LetterFields letter={letter} onChange={setTyped} />}
    </FormDialog>
  )
}

/**
 * Ticks candidates from a searchable list that loads in pages. The choice lives in the dialog, so
 * it outlasts a change of search and of this view.
 */
function CandidatePicker({
  chosen,
  onChange,
}: {
  chosen: string[]
  onChange: (ids: string[]) => void
}) {
  const { workspaceId } = useExamora()
  const [search, setSearch] = useState('')
  // Holds the pages read so far for the current search, and the button that chooses all shown
  // means exactly these.
  const { rows, readOn } = candidates.usePages(workspaceId, {
    search: { text: useSettled(search), columns: ['name', 'email'] },
  })
  // Choosing all shown adds to the choice and replaces nothing; the Set removes doubles. With a
  // and b chosen and b and c shown, the result is a, b and c.
  return (
    <div className="flex flex-col gap-2">
      <div className="flex items-center gap-2">
        <SearchField label="Search candidates" value={search} onValueChange={setSearch} />
        <Button
          variant="ghost"
          size="sm"
          onClick={() => onChange([...new Set([...chosen, ...rows.map(({ id }) => id)])])}
        >
          Choose all shown
        </Button>
      </div>
      <div className="flex max-h-60 flex-col gap-2 overflow-y-auto rounded-md border p-3">
        <CheckboxList
          value={chosen}
          onValueChange={onChange}
          options={rows.map(({ id, name, email }) => ({
            value: id,
            label: name,
            description: email,
          }))}
        />
        {readOn && (
          <Button variant="ghost" size="sm" onClick={() => void readOn()}>
            Show more
          </Button>
        )}
      </div>
    </div>
  )
}
