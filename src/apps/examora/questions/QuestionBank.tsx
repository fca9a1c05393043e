/*
 * Shows the question bank as a table that can be searched, filtered and sorted, and starts
 * whatever is done with its questions. Search, filters and sort order go into the paged query, so
 * they narrow the bank itself and not just the rows on screen. The dialogs for editing, pasting,
 * generating and test building each hang on a piece of state here: setting it opens the dialog,
 * and clearing it closes it.
 */
import {
  ClipboardPaste,
  FileQuestion,
  FlaskConical,
  Plus,
  SearchX,
  Sparkles,
  Trash2,
} from 'lucide-react'
import { useMemo, useState } from 'react'
import { useAiReady } from '#core/ai/useAiReady.ts'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import type { Command } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { type Column, DataTable, type Sort } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { difficultyLevels, type QuestionType, questionTypes } from '#lib/assessments/vocabulary.ts'
import { optionsOf } from '#lib/optionsOf.ts'
import { plural } from '#lib/text.ts'
import { DifficultyChip, Tags } from '../parts/chips.tsx'
import { useExamora } from '../parts/useExamora.ts'
import { useCounts } from '../records/figures.ts'
import { copyOf, questions, readQuestions, textOf } from '../records/tests.ts'
import { TestBuilderDialog } from '../tests/TestBuilderDialog.tsx'
import { GenerateDialog, PasteDialog } from './AddManyDialogs.tsx'
import { QuestionDialog } from './QuestionDialog.tsx'

/**
 * Taken from what the paged query returns, so the columns and commands follow the query's row
 * type.
 */
type Listed = ReturnType<typeof questions.usePages>['rows'][number]

/**
 * The filter offers the full name of each type, while the table's narrow column shows the shorter
 * label.
 */
const typeOptions = Object.entries(questionTypes).map(([value, { name }]) => ({
  value,
  label: name,
}))

/** The pool of questions from which tests are put together. */
export default function QuestionBank() {
  const { workspaceId } = useExamora()
  const { figure } = useNotation()
  const [search, setSearch] = useState('')
  // An empty string stands for "any", here and for the difficulty, and matches the first option of
  // each select.
  const [type, setType] = useState('')
  const [difficulty, setDifficulty] = useState('')
  // Undefined until a column is chosen for sorting; the order is then left to the query.
  const [sort, setSort] = useState<Sort>()
  // Holds a question's id, or "new" for one that does not exist yet. The dialog gets undefined as
  // its id in that case.
  const [open, setOpen] = useState<string>()
  const [adding, setAdding] = useState<'paste' | 'generate'>()
  // The ids from which a test is to be made. The builder reads those questions by id and starts
  // from copies of them, so it does not depend on the rows that the table has loaded.
  const [chosen, setChosen] = useState<readonly string[]>()
  const isAiReady = useAiReady()
  // The figure for the bank as a whole, which does not change with the search or the filters. It
  // is undefined until known, and the toolbar leaves the text out so long.
  const count = useCounts(workspaceId).data?.questions
  // A filter is passed only when it is set: type "numeric" with any difficulty gives { type:
  // 'numeric' }, since spreading an empty string adds no key. The search looks at the question's
  // text inside the JSON content and at its category.
  const { rows, query, readOn } = questions.usePages(workspaceId, {
    search: { text: useSettled(search), columns: ['content->>text', 'category'] },
    only: { ...(type && { type }), ...(difficulty && { difficulty }) },
    sort,
  })

  // Used twice, in the toolbar and in the empty state, so both offer the same action.
  const add: Command = {
    id: 'question.add',
    label: 'New question',
    icon: Plus,
    shortcut: 'n',
    run: () => setOpen('new'),
  }
  // Builds the command for whichever questions it is given: a row passes itself as a list of one,
  // a selection passes all that are picked. The id is taken from the first, which keeps the
  // commands of different rows apart.
  const remove = (picked: readonly Listed[]): Command => ({
    id: `question.remove.${picked[0]?.id}`,
    label: 'Delete…',
    icon: Trash2,
    shortcut: 'Delete',
    destructive: true,
    run: async () => {
      // Nothing is removed unless this is answered with yes. The title counts the questions, so a
      // selection of three asks about three.
      const isSure = await confirm({
        title: `Delete ${plural(picked.length, 'question')}?`,
        description: 'Tests keep the copies that were put into them.',
        confirmLabel: 'Delete',
        destructive: true,
      })
      if (isSure) await questions.removeMany(picked, { noun: 'question', nameOf: textOf })
    },
  })
  // The columns are rebuilt only when the number format changes. A cell that comes to use other
  // state of this component must add it to the dependencies, or it goes on showing the old value.
  const columns = useMemo(
    (): Column<Listed>[] => [
      {
        id: 'content',
        header: 'Question',
        minWidth: 280,
        // A question without text still gets a dash, so that its row does not look empty.
        cell: (question) => <span className="truncate font-medium">{textOf(question) || '—'}</span>,
      },
      {
        id: 'type',
        header: 'Type',
        width: 80,
        // Columns with a sort function can be sorted by. The choice comes back through onSort and
        // changes the query; the question text and the tags have none.
        sort: (question) => question.type,
        // A type that the vocabulary does not know is shown as it is stored.
        cell: (question) => questionTypes[question.type as QuestionType]?.label ?? question.type,
      },
      {
        id: 'difficulty',
        header: 'Difficulty',
        width: 125,
        sort: (question) => question.difficulty,
        cell: (question) => <DifficultyChip value={question.difficulty} />,
      },
      {
        id: 'category',
        header: 'Category',
        width: 140,
        spare: 1,
        sort: (question) => question.category,
        cell: (question) => question.category,
      },
      {
        id: 'tags',
        header: 'Tags',
        width: 180,
        spare: 2,
        // Two tags fit the column. A question with five shows the first two and "+3".
        cell: (question) => <Tags tags={question.tags} most={2} />,
      },
      {
        id: 'points',
        header: 'Points',
        width: 80,
        align: 'right',
        sort: (question) => question.points,
        cell: (question) => figure(question.points),
      },
    ],
    [figure],
  )
  // Tells an empty bank from a search without matches: only the former invites the user to write a
  // first question.
  const isNarrowed = Boolean(search || type || difficulty)
  return (
    <>
      <Toolbar>
        <SearchField label="Search questions" value={search} onValueChange={setSearch} />
        <Select
          aria-label="Type"
          className="w-36"
          value={type}
          onValueChange={setType}
          options={[{ value: '', label: 'Any type' }, ...typeOptions]}
        />
        <Select
          aria-label="Difficulty"
          className="w-36"
          value={difficulty}
          onValueChange={setDifficulty}
          options={[{ value: '', label: 'Any difficulty' }, ...optionsOf(difficultyLevels)]}
        />
        {count !== undefined && (
          <p className="text-muted-foreground">{`${figure(count)} in the bank`}</p>
        )}
        <span className="ml-auto flex gap-2">
          <CommandButton
            variant="outline"
            command={{
              id: 'question.paste',
              label: 'Paste a list',
              icon: ClipboardPaste,
              run: () => setAdding('paste'),
            }}
          />
          {isAiReady && (
            <CommandButton
              variant="outline"
              command={{
                id: 'question.generate',
                label: 'Generate',
                icon: Sparkles,
                run: () => setAdding('generate'),
              }}
            />
          )}
          <CommandButton command={add} variant="default" />
        </span>
      </Toolbar>
      <DataTable
        label="Questions"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={({ id }) => id}
        onSort={setSort}
        fill
        onOpen={({ id }) => setOpen(id)}
        rowCommands={(question) => [remove([question])]}
        selectionCommands={(picked) => [
          {
            id: 'question.test',
            label: 'Make a test',
            icon: FlaskConical,
            // Only the ids are kept, in the order in which the table hands over the picked rows.
            run: () => setChosen(picked.map(({ id }) => id)),
          },
          remove(picked),
        ]}
        empty={
          isNarrowed ? (
            <EmptyState icon={SearchX} title="No questions found" />
          ) : (
            <EmptyState
              icon={FileQuestion}
              title="No questions yet"
              description="Write them here once, and put tests together from them."
              command={add}
            />
          )
        }
      />
      {readOn && rows.length > 0 && (
        <CommandButton
          className="self-center"
          variant="outline"
          command={{ id: 'question.more', label: 'Show more', run: readOn }}
        />
      )}
      {open && (
        <QuestionDialog id={open === 'new' ? undefined : open} onClose={() => setOpen(undefined)} />
      )}
      {adding === 'paste' && <PasteDialog onClose={() => setAdding(undefined)} />}
      {adding === 'generate' && <GenerateDialog onClose={() => setAdding(undefined)} />}
      {chosen && (
        <TestBuilderDialog
          begin={async () => (await readQuestions({ ids: chosen })).map(copyOf)}
          onClose={() => setChosen(undefined)}
        />
      )}
    </>
  )
}
