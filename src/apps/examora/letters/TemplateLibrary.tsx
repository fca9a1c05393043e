import { Plus, RotateCcw } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { candidateLetters } from '#lib/assessments/candidateLetters.ts'
import { namesIn } from '#lib/fillIn.ts'
import { HueChip } from '../parts/chips.tsx'
import { FilterChips } from '../parts/FilterChips.tsx'
import { useExamora } from '../parts/useExamora.ts'
import { letterEntries, useLetters } from '../records/messages.ts'
import { LetterFields } from './LetterFields.tsx'

type Letter = ReturnType<typeof useLetters>[number]

const blank: Letter = { key: '', name: '', category: 'Follow-up', subject: '', body: '' }

/** All texts for candidates in one list, whoever sends them: people, reminders or rules. */
export function TemplateLibrary() {
  const { workspaceId } = useExamora()
  const letters = useLetters(workspaceId)
  const [category, setCategory] = useState('')
  const [edited, setEdited] = useState<Letter>()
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
            const names = namesIn(letter.body)
            return (
              <Card key={letter.key} interactive className="min-w-0 relative flex flex-col gap-2">
                <HueChip color="var(--primary)" className="self-start">
                  {letter.category}
                </HueChip>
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
              </Card>
            )
          })}
        </div>
      </div>
      {edited && (
        <LetterDialog key={edited.key} letter={edited} onClose={() => setEdited(undefined)} />
      )}
    </>
  )
}

function LetterDialog({ letter, onClose }: { letter: Letter; onClose: () => void }) {
  const { workspaceId } = useExamora()
  const [typed, setTyped] = useState(letter)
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
              await letterEntries.remove(letter.id!)
              onClose()
            }}
          >
            <RotateCcw aria-hidden /> Delete your text
          </Button>
        )
      }
      onSubmit={async () => {
        const { id, name, category, subject, body } = typed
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
    </FormDialog>
  )
}
