/*
 * Shows the coding challenges of a workspace, filtered by language, and lets people write, edit,
 * delete and export them or turn them into questions. Two dialogs add to the list: one is a form
 * that also edits, the other has a challenge generated and stores it at once. The list and both
 * dialogs use the same hook for reading and writing. Expected outputs and solutions are kept as
 * text; nothing here executes them.
 */
import { Code2, Download, FileQuestion, Plus, Sparkles, Trash2, X } from 'lucide-react'
import { useState } from 'react'
import { AiButton } from '#core/ai/AiButton.tsx'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { useAiReady } from '#core/ai/useAiReady.ts'
import type { Json } from '#core/data/client.ts'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import type { Command } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field, OutsideField } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { type Difficulty, difficultyLevels } from '#lib/assessments/vocabulary.ts'
import { changesOf } from '#lib/changes.ts'
import { optionsOf } from '#lib/optionsOf.ts'
import { readTags } from '#lib/tagText.ts'
import { fileNamePart } from '#lib/text.ts'
import { DifficultyChip, HueChip } from '../parts/chips.tsx'
import { FilterChips } from '../parts/FilterChips.tsx'
import { useExamora } from '../parts/useExamora.ts'
import { useExamoraAI } from '../parts/useExamoraAI.ts'
import { createQuestions } from '../records/tests.ts'
import {
  type CodingChallenge,
  casesOf,
  languages,
  questionOf,
  starterCode,
  type TestCase,
  useCodingChallenges,
} from './challenges.ts'

const languageOptions = optionsOf(languages)
/**
 * The empty value of "All" is what the list below takes as no filter.
 */
const filters = [{ value: '', label: 'All' }, ...languageOptions]

/** Programming exercises. People read the answers: no code of a stranger runs anywhere. */
export default function CodingChallenges() {
  const { workspaceId } = useExamora()
  const { query, deleteChallenge } = useCodingChallenges(workspaceId)
  const isAiReady = useAiReady()
  const [language, setLanguage] = useState('')
  // Three states in one: undefined is closed, "new" opens an empty form, and a challenge opens
  // that one for editing.
  const [edited, setEdited] = useState<CodingChallenge | 'new'>()
  const [isGenerating, setGenerating] = useState(false)
  // Shared by the toolbar and the empty state, so both open the same form.
  const add: Command = {
    id: 'challenge.add',
    label: 'New challenge',
    icon: Plus,
    run: () => setEdited('new'),
  }
  // The commands in the menu of one row. The challenge's id is part of each command id, which
  // keeps the commands of different rows apart. Saving a file is unavailable while the solution is
  // an empty string.
  const commandsOf = (challenge: CodingChallenge): Command[] => [
    {
      id: `challenge.bank.${challenge.id}`,
      label: 'Put into the question bank',
      icon: FileQuestion,
      // The question is made from the challenge as it is now, and createQuestions takes a list,
      // hence the array of one.
      run: () => createQuestions(workspaceId, [questionOf(challenge)], 'Question added'),
    },
    {
      id: `challenge.save.${challenge.id}`,
      label: 'Save the solution as a file',
      icon: Download,
      available: challenge.solution_code !== '',
      // The file ending follows the language. One that isn't in the list of languages gets "txt",
      // so the solution can still be saved.
      run: () =>
        saveTextFile(
          `${fileNamePart(challenge.title)}.${languages[challenge.language]?.extension ?? 'txt'}`,
          challenge.solution_code,
          'text/plain',
        ),
    },
    {
      id: `challenge.remove.${challenge.id}`,
      label: 'Delete…',
      icon: Trash2,
      destructive: true,
      run: async () => {
        // Waits for the answer, so that nothing is deleted before somebody agrees.
        const isSure = await confirm({
          title: `Delete “${challenge.title}”?`,
          description: 'Questions that were made of it stay.',
          confirmLabel: 'Delete',
          destructive: true,
        })
        if (isSure) await deleteChallenge(challenge.id)
      },
    },
  ]
  return (
    <>
      <Toolbar>
        <FilterChips
          label="Language"
          options={filters}
          value={language}
          onValueChange={setLanguage}
        />
        {isAiReady && (
          <CommandButton
            className="ml-auto"
            variant="outline"
            command={{
              id: 'challenge.generate',
              label: 'Generate',
              icon: Sparkles,
              run: () => setGenerating(true),
            }}
          />
        )}
        <CommandButton
          command={add}
          variant="default"
          className={isAiReady ? undefined : 'ml-auto'}
        />
      </Toolbar>
      <QueryView
        query={query}
        empty={
          <EmptyState
            icon={Code2}
            isSecondOffer
            title="No challenges yet"
            description="Write an exercise with its cases, and put it into a test as a question."
            command={add}
          />
        }
      >
        {(rows) => (
          <ul className="flex flex-col gap-2">
            {rows
              .filter((row) => !language || row.language === language)
              .map((row) => {
                // A row may hold a language that the list doesn't know. It then shows the stored
                // name in a muted color instead of failing on a missing label.
                const { label, color } = languages[row.language] ?? {
                  label: row.language,
                  color: 'var(--muted-foreground)',
                }
                // The title button stretches over the whole card through its after: layer, which
                // is positioned against the relative card. The menu is raised with z-1 to stay
                // above that layer; without it, a click on the menu would open the editor.
                return (
                  <li key={row.id}>
                    <Card interactive className="relative flex items-center gap-3">
                      <span className="min-w-0 flex-1">
                        <span className="flex items-center gap-2">
                          <button
                            type="button"
                            onClick={() => setEdited(row)}
                            className="truncate font-medium after:absolute after:inset-0"
                          >
                            {row.title}
                          </button>
                          <DifficultyChip value={row.difficulty} />
                        </span>
                        <span className="block truncate text-muted-foreground">
                          {row.description}
                        </span>
                        <span className="flex items-center gap-2 text-muted-foreground text-xs">
                          <HueChip color={color}>{label}</HueChip>
                          {row.time_limit_minutes}m · {casesOf(row).length} cases
                        </span>
                      </span>
                      <CommandMenu
                        label="More"
                        commands={commandsOf(row)}
                        className="relative z-1"
                      />
                    </Card>
                  </li>
                )
              })}
          </ul>
        )}
      </QueryView>
      {edited && (
        <ChallengeDialog
          challenge={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
      {isGenerating && <GenerateDialog onClose={() => setGenerating(false)} />}
    </>
  )
}

/**
 * Without a challenge the dialog creates one; with it, the dialog updates that one.
 */
interface ChallengeDialogProps {
  challenge?: CodingChallenge
  onClose: () => void
}

/**
 * Keeps what is typed in local state and writes on submit. A new challenge is sent in full, an
 * existing one just with the fields that differ.
 */
function ChallengeDialog({ challenge, onClose }: ChallengeDialogProps) {
  const { workspaceId } = useExamora()
  const { createChallenge, updateChallenge } = useCodingChallenges(workspaceId)
  // Minutes and tags are held as text while they are edited, and are turned back on submit. A new
  // challenge starts with JavaScript and the starter code that belongs to it. The two have to
  // match, because the language select replaces the starter code as long as it equals the one for
  // the current language. Once a character of it is changed, switching the language leaves it
  // alone.
  const [typed, setTyped] = useState({
    title: challenge?.title ?? '',
    description: challenge?.description ?? '',
    language: challenge?.language ?? 'javascript',
    difficulty: challenge?.difficulty ?? 'intermediate',
    starter_code: challenge?.starter_code ?? starterCode.javascript!,
    solution_code: challenge?.solution_code ?? '',
    time_limit_minutes: String(challenge?.time_limit_minutes ?? 30),
    tags: challenge?.tags.join(', ') ?? '',
  })
  // Held apart from the other fields, since cases are edited as a list of their own. A new
  // challenge starts without any.
  const [cases, setCases] = useState<TestCase[]>(challenge ? casesOf(challenge) : [])
  // Merges into the latest state, so that a change of the language can set the starter code in the
  // same call.
  const set = (values: Partial<typeof typed>) => setTyped((before) => ({ ...before, ...values }))
  // Replaces one case by a changed copy. It builds on the cases of the current render, so several
  // values for a case belong in one call.
  const put = (at: number, values: Partial<TestCase>) =>
    setCases(cases.with(at, { ...cases[at]!, ...values }))
  return (
    <FormDialog
      title={challenge ? 'Edit challenge' : 'New challenge'}
      submitLabel="Save"
      size="xl"
      onClose={onClose}
      onSubmit={async () => {
        // The spread has to come first: the lines after it replace the typed text of tags and
        // minutes by a list and a number. "30" becomes 30 here. The cases are added from their own
        // state.
        const row = {
          ...typed,
          tags: readTags(typed.tags),
          time_limit_minutes: Number(typed.time_limit_minutes),
          test_cases: cases as unknown as Json,
        }
        // The await lets the form's submit wait for the write and see it fail, while void drops
        // the result so that the handler returns nothing.
        if (!challenge) return void (await createChallenge({ workspace_id: workspaceId, ...row }))
        // Compares the converted row, not the typed text, so minutes and tags are in the same form
        // as in the stored challenge.
        const changes = changesOf<CodingChallenge>(challenge, row)
        // Saving without a change writes nothing. Otherwise just the differing fields are sent, so
        // a colleague's edit of another field isn't overwritten by the older value held here.
        if (changes) await updateChallenge({ id: challenge.id, ...changes })
      }}
    >
      <Field label="Title" className="col-span-2">
        <Input required value={typed.title} onValueChange={(title) => set({ title })} />
      </Field>
      <Field label="Language">
        <Select
          value={typed.language}
          options={languageOptions}
          onValueChange={(language) =>
            set({
              language,
              // What nobody has touched yet follows the language.
              ...(typed.starter_code === starterCode[typed.language] && {
                starter_code: starterCode[language] ?? '',
              }),
            })
          }
        />
      </Field>
      <Field label="Difficulty">
        <Select
          value={typed.difficulty}
          options={optionsOf(difficultyLevels)}
          onValueChange={(difficulty) => set({ difficulty })}
        />
      </Field>
      <Field label="Minutes">
        <Input
          type="number"
          min={1}
          max={1440}
          value={typed.time_limit_minutes}
          onValueChange={(time_limit_minutes) => set({ time_limit_minutes })}
        />
      </Field>
      <Field label="Tags" optional>
        <Input value={typed.tags} onValueChange={(tags) => set({ tags })} />
      </Field>
      <Field label="Exercise" className="col-span-2">
        <Textarea
          rows={4}
          value={typed.description}
          onChange={({ target }) => set({ description: target.value })}
        />
      </Field>
      <Field label="Starter code" optional>
        <Textarea
          rows={9}
          className="font-mono text-xs"
          value={typed.starter_code}
          onChange={({ target }) => set({ starter_code: target.value })}
        />
      </Field>
      <Field label="Solution" optional help="For whoever grades.">
        <Textarea
          rows={9}
          className="font-mono text-xs"
          value={typed.solution_code}
          onChange={({ target }) => set({ solution_code: target.value })}
        />
      </Field>
      <fieldset className="col-span-2 flex flex-col gap-2">
        <legend className="mb-1.5 font-medium">Cases</legend>
        {cases.map((each, i) => (
          <div key={each.id} className="grid grid-cols-[1fr_1fr_auto_auto] items-center gap-2">
            <Input
              aria-label={`Input of case ${i + 1}`}
              placeholder="Input"
              value={each.input}
              onValueChange={(input) => put(i, { input })}
            />
            <Input
              aria-label={`Output of case ${i + 1}`}
              placeholder="Expected output"
              value={each.expected_output}
              onValueChange={(expected_output) => put(i, { expected_output })}
            />
            <OutsideField>
              <Checkbox
                label="Hidden"
                checked={each.is_hidden}
                onCheckedChange={(is_hidden) => put(i, { is_hidden })}
              />
            </OutsideField>
            <IconButton
              icon={X}
              label={`Remove case ${i + 1}`}
              onClick={() => setCases(cases.toSpliced(i, 1))}
            />
          </div>
        ))}
        <Button
          variant="ghost"
          size="sm"
          className="self-start"
          onClick={() =>
            setCases([
              ...cases,
              {
                id: crypto.randomUUID(),
                input: '',
                expected_output: '',
                is_hidden: false,
                description: `Test case ${cases.length + 1}`,
              },
            ])
          }
        >
          <Plus aria-hidden /> Case
        </Button>
      </fieldset>
    </FormDialog>
  )
}

/**
 * Asks for a topic, a difficulty and a language, and stores what comes back as a new challenge
 * without showing it first. It can be edited from the list like any other.
 */
function GenerateDialog({ onClose }: { onClose: () => void }) {
  const { workspaceId } = useExamora()
  const { createChallenge } = useCodingChallenges(workspaceId)
  const [topic, setTopic] = useState('')
  const [difficulty, setDifficulty] = useState<Difficulty>('intermediate')
  // Starts with JavaScript, as the form for a new challenge does.
  const [language, setLanguage] = useState('javascript')
  // Runs with the generated challenge and the request it answers. The request is used for the
  // fallbacks of title and tags, since the topic field may have been changed in the meantime.
  const call = useExamoraAI('generate_coding_challenge', async (written, asked) => {
    // Fills the gaps in what was generated. Title, starter code and the description of a case use
    // ||, so an empty string is replaced too; the fields with ?? keep an empty value and replace
    // just a missing one. Without tags, the topic "Binary Trees" gives the single tag "binary
    // trees". Cases are numbered from 0 in their ids and from 1 in their descriptions, so the
    // first is "ai-tc-0" and "Test case 1".
    await createChallenge({
      workspace_id: workspaceId,
      title: written.title || asked.topic,
      description: written.description,
      language: written.language ?? language,
      difficulty: written.difficulty ?? difficulty,
      starter_code: written.starter_code || starterCode[language],
      solution_code: written.solution_code ?? '',
      time_limit_minutes: written.duration_minutes ?? 30,
      tags: written.tags ?? [asked.topic.toLowerCase()],
      test_cases: written.test_cases.map((each, n) => ({
        id: `ai-tc-${n}`,
        input: each.input,
        expected_output: each.expected_output,
        is_hidden: each.is_hidden ?? false,
        description: each.description || `Test case ${n + 1}`,
      })),
    })
    // Reached once the challenge is stored. If storing it rejects, the dialog stays open with its
    // topic and choices.
    onClose()
  })
  return (
    <Dialog open onOpenChange={onClose} title="Generate a challenge">
      <DialogBody className="flex flex-col gap-4">
        <Field label="Topic">
          <Input value={topic} maxLength={500} onValueChange={setTopic} />
        </Field>
        <div className="grid grid-cols-2 gap-4">
          <Field label="Difficulty">
            <Select
              value={difficulty}
              options={optionsOf(difficultyLevels)}
              onValueChange={setDifficulty}
            />
          </Field>
          <Field label="Language">
            <Select value={language} options={languageOptions} onValueChange={setLanguage} />
          </Field>
        </div>
        <AiNotice call={call} />
      </DialogBody>
      <DialogFooter>
        <DialogClose>Cancel</DialogClose>
        <AiButton
          call={call}
          onClick={() => {
            // A topic of nothing but spaces counts as empty. Stopping here spares a request and
            // makes sure that the title and the tag have a topic to fall back on.
            if (!topic.trim()) return void toast.error('Enter a topic')
            // The topic is sent trimmed, so the fallbacks above carry no stray spaces. The
            // language travels inside candidateData, while topic and difficulty are fields of
            // their own.
            call.run({ topic: topic.trim(), difficulty, candidateData: { language } })
          }}
        >
          Generate
        </AiButton>
      </DialogFooter>
    </Dialog>
  )
}
