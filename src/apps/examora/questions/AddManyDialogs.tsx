/*
 * Two dialogs that add many questions to the bank at once. One parses a pasted list and stores it
 * on submit. The other asks a model for questions and shows them, and stores them only when the
 * user adds them. Both end in the same createQuestions call, with a message that tells how many
 * there were.
 */
import { useState } from 'react'
import { AiButton } from '#core/ai/AiButton.tsx'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { type Difficulty, difficultyLevels } from '#lib/assessments/vocabulary.ts'
import { optionsOf } from '#lib/optionsOf.ts'
import { plural } from '#lib/text.ts'
import { useExamora } from '../parts/useExamora.ts'
import { useExamoraAI } from '../parts/useExamoraAI.ts'
import { createQuestions, type QuestionDraft } from '../records/tests.ts'
import { textIn } from './questionDraft.ts'
import { readPasted } from './questionFiles.ts'

/** Many questions at once, from a list that somebody has elsewhere. */
export function PasteDialog({ onClose }: { onClose: () => void }) {
  const { workspaceId } = useExamora()
  const [text, setText] = useState('')
  return (
    <FormDialog
      title="Paste a list"
      submitLabel="Import"
      size="lg"
      className="grid-cols-1"
      canSubmit={text.trim() !== ''}
      onClose={onClose}
      onSubmit={async () => {
        // Declared outside the try, so that only parsing is covered by it. An error while storing
        // keeps its own message and is not reported as a failed import of the text.
        let drafts: QuestionDraft[]
        try {
          // The whole text is parsed before anything is stored, so a list that cannot be read adds
          // no questions at all.
          drafts = readPasted(text)
        } catch (error) {
          // Thrown on for the form dialog to deal with. A parser error without a message reads
          // "Import failed: Invalid format".
          throw new Error(`Import failed: ${(error as Error).message || 'Invalid format'}`)
        }
        await createQuestions(workspaceId, drafts, `Imported ${plural(drafts.length, 'question')}`)
      }}
    >
      <Field
        label="Questions"
        help="A line for each: type, question, points, difficulty, category, tags parted by “;”, explanation, up to four answers, and the place of the right one, counted from 0. Or a JSON list."
      >
        <Textarea
          rows={12}
          className="font-mono text-xs"
          placeholder={'multiple_choice,What is 2+2?,1,beginner,math,,,3,4,5,6,1'}
          value={text}
          onChange={({ target }) => setText(target.value)}
        />
      </Field>
    </FormDialog>
  )
}

/** Has a model write questions. They are looked at before they are stored. */
export function GenerateDialog({ onClose }: { onClose: () => void }) {
  const { workspaceId } = useExamora()
  const [topic, setTopic] = useState('')
  // Kept as a number though the field gives text. An emptied field counts as 0, which falls back
  // to 1, and so does anything that is not a number.
  const [questionCount, setCount] = useState(10)
  const [difficulty, setDifficulty] = useState<Difficulty>('intermediate')
  // No callback is passed for the answer: the questions are read from the call's result on each
  // render.
  const call = useExamoraAI('generate_questions')
  // Undefined until there is an answer. It decides whether the list and "Add to the bank" appear,
  // and whether the other button says "Generate" or "Once more".
  const found = call.result?.questions
  return (
    <Dialog
      open
      onOpenChange={onClose}
      size="lg"
      title="Generate questions"
      description="A model writes them. Read each before it goes into the bank."
    >
      <DialogBody className="flex flex-col gap-4">
        <div className="grid grid-cols-[1fr_7rem_10rem] gap-3">
          <Field label="Topic">
            <Input
              placeholder="Joins in SQL"
              maxLength={500}
              value={topic}
              onValueChange={setTopic}
            />
          </Field>
          <Field label="How many">
            <Input
              type="number"
              min={1}
              max={30}
              value={questionCount}
              onValueChange={(value) => setCount(Number(value) || 1)}
            />
          </Field>
          <Field label="Difficulty">
            <Select
              value={difficulty}
              onValueChange={setDifficulty}
              options={optionsOf(difficultyLevels)}
            />
          </Field>
        </div>
        <AiNotice call={call} />
        {found && (
          <ol className="flex list-decimal flex-col gap-3 pl-5">
            {found.map((question) => (
              <li key={textIn(question.content.text)}>
                {textIn(question.content.text)}
                <span className="block text-muted-foreground">
                  {question.options
                    ?.map(({ label, is_correct }) => (is_correct ? `✓ ${label}` : label))
                    .join(' · ')}
                </span>
              </li>
            ))}
          </ol>
        )}
      </DialogBody>
      <DialogFooter>
        <DialogClose>Cancel</DialogClose>
        <AiButton
          call={call}
          variant={found ? 'outline' : 'default'}
          onClick={() => {
            // A topic of spaces alone counts as empty, and no call is made for it.
            if (!topic.trim()) return void toast.error('Enter a topic')
            call.run({ topic: topic.trim(), questionCount, difficulty })
          }}
        >
          {found ? 'Once more' : 'Generate'}
        </AiButton>
        {found && (
          <Button
            onClick={async () => {
              // The topic becomes the category of every question added, in place of any that the
              // model gave. " Joins in SQL " is stored as "joins in sql", so that case and outer
              // spaces do not make separate categories.
              const category = topic.trim().toLowerCase()
              await createQuestions(
                workspaceId,
                found.map((question) => ({ ...question, category })),
                `Generated ${plural(found.length, 'question')}`,
              )
              // Reached only when storing has succeeded. After an error the dialog stays open, and
              // the generated questions are still there to be added.
              onClose()
            }}
          >
            Add to the bank
          </Button>
        )}
      </DialogFooter>
    </Dialog>
  )
}
