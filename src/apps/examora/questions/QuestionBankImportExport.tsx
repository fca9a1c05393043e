/*
 * Lets a team bring questions in from a CSV or JSON file and take them out again as one. The
 * import side parses a dropped file, stores the usable drafts in the workspace and then swaps its
 * form for a result screen. The export side lists the bank page by page under a search, and writes
 * either the ticked questions or, with none ticked, what the search finds. The two panels share no
 * state with each other; both take the workspace from useExamora.
 */
import { CircleCheck, Copy, Download } from 'lucide-react'
import { useState } from 'react'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { CheckboxList } from '#core/ui/CheckboxList.tsx'
import { copyText } from '#core/ui/copyText.ts'
import { FileDrop } from '#core/ui/FileDrop.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { utcToday } from '#lib/day.ts'
import { plural } from '#lib/text.ts'
import { useExamora } from '../parts/useExamora.ts'
import { createQuestions, questions, readQuestions, textOf } from '../records/tests.ts'
import { csvTemplate, jsonTemplate, readQuestionFile, writeQuestionFile } from './questionFiles.ts'

type Format = 'csv' | 'json'

/** Questions from files, and into files. */
export default function QuestionBankImportExport() {
  // The container query measures this box and not the window, so the panels stand side by side
  // once the box itself is wide enough.
  return (
    <div className="@container">
      <div className="grid @3xl:grid-cols-2 items-start gap-5">
        <ImportPanel />
        <ExportPanel />
      </div>
    </div>
  )
}

/**
 * Moves between two screens by way of done: the form while it is undefined, the result once a file
 * has been taken.
 */
function ImportPanel() {
  const { workspaceId } = useExamora()
  const { open } = useFrame()
  // Picks the template on show and nothing else. The file is read with its own name and text, so a
  // JSON file can be dropped while CSV is chosen here.
  const [format, setFormat] = useState<Format>('csv')
  const [done, setDone] = useState<{ success: number; problems: string[] }>()
  const template = format === 'csv' ? csvTemplate : jsonTemplate
  // Reads the file, stores what could be read and then reports. Good drafts go in even when others
  // fail: with ten drafts and two problems, ten questions are created and the result shows 10
  // imported and 2 failed.
  const take = async (file: File | undefined) => {
    // The drop field hands on a list of which the first file is taken, and an empty list gives
    // undefined here.
    if (!file) return
    const { drafts, problems } = readQuestionFile(file.name, await file.text())
    // A file without a usable draft creates nothing, yet still reaches the result screen, with 0
    // imported and its problems listed.
    if (drafts.length > 0) {
      await createQuestions(workspaceId, drafts, `Imported ${plural(drafts.length, 'question')}`)
    }
    // Set after the await, so the success screen can't appear before createQuestions has finished.
    // If that call throws, done stays undefined and the form remains.
    setDone({ success: drafts.length, problems })
  }
  // This return comes after all the hooks, whose order must not change between renders. Going back
  // through Import More clears done but leaves the chosen format as it was.
  if (done) {
    // The failed count covers all problems, while the list stops at twenty: 35 problems show the
    // number 35 above the first 20 messages.
    return (
      <Card className="flex flex-col items-start gap-4">
        <h2 className="flex items-center gap-2 font-medium">
          <CircleCheck aria-hidden className="size-5 text-success" /> Import Complete
        </h2>
        <dl className="flex gap-8">
          <div>
            <dd className="font-semibold text-2xl tabular-nums">{done.success}</dd>
            <dt className="text-muted-foreground">Imported</dt>
          </div>
          {done.problems.length > 0 && (
            <div>
              <dd className="font-semibold text-2xl text-destructive tabular-nums">
                {done.problems.length}
              </dd>
              <dt className="text-muted-foreground">Failed</dt>
            </div>
          )}
        </dl>
        {done.problems.length > 0 && (
          <Notice tone="warning" title="These were left out">
            <ul>
              {done.problems.slice(0, 20).map((problem) => (
                <li key={problem}>{problem}</li>
              ))}
            </ul>
          </Notice>
        )}
        <div className="flex gap-2">
          <Button variant="outline" onClick={() => setDone(undefined)}>
            Import More
          </Button>
          <Button onClick={() => open('question-bank')}>View Question Bank</Button>
        </div>
      </Card>
    )
  }
  return (
    <Card className="flex flex-col gap-4">
      <div className="flex items-center justify-between">
        <h2 className="font-medium">Choose format</h2>
        <SegmentedControl
          label="Format"
          value={format}
          onValueChange={setFormat}
          options={[
            { value: 'csv', label: 'CSV' },
            { value: 'json', label: 'JSON' },
          ]}
        />
      </div>
      <div>
        <div className="mb-1.5 flex items-center justify-between">
          <h3 className="text-muted-foreground">Template</h3>
          <Button variant="ghost" size="sm" onClick={() => void copyText(template)}>
            <Copy aria-hidden /> Copy
          </Button>
        </div>
        <pre
          // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, also by keyboard.
          tabIndex={0}
          className="max-h-44 overflow-auto rounded-md border bg-muted p-3 text-xs"
        >
          {template}
        </pre>
      </div>
      <FileDrop
        accept=".csv,.json"
        title="Click to upload or drag & drop"
        hint="Supports .csv and .json files"
        onFiles={([file]) => void take(file)}
      />
    </Card>
  )
}

/**
 * Holds the search, the format and the ticked ids, and reads the full questions at the moment of
 * saving, not while listing them.
 */
function ExportPanel() {
  const { workspaceId } = useExamora()
  const [search, setSearch] = useState('')
  const [format, setFormat] = useState<Format>('json')
  // Ids and not rows. Changing the search doesn't reset them, and as long as there are some, save
  // goes by them and not by the search.
  const [chosen, setChosen] = useState<string[]>([])
  // Shared by the list and by save, so an export with nothing ticked follows the same search as
  // the list. The text is matched against the question's wording inside its JSON content and
  // against its category.
  const wish = { search: { text: useSettled(search), columns: ['content->>text', 'category'] } }
  const { query, rows, readOn } = questions.usePages(workspaceId, wish)
  // Measured against the rows loaded so far, which are also what Select All ticks. Without the
  // first check an empty list would count as whole, since 0 equals 0.
  const isWhole = rows.length > 0 && chosen.length === rows.length
  const save = async () => {
    // No ticks means everything the search finds, including pages not loaded yet. That is why the
    // button then adds a plus to its number while there is more to read.
    const ids =
      chosen.length > 0
        ? chosen
        : (await questions.readWished(workspaceId, wish)).map(({ id }) => id)
    const found = []
    // Reads in batches of 200 to keep each request bounded, one after the other so that the
    // batches stay in order. With 450 ids the slices are 0 to 200, 200 to 400 and 400 to 450.
    for (let i = 0; i < ids.length; i += 200)
      found.push(...(await readQuestions({ ids: ids.slice(i, i + 200) })))
    saveTextFile(
      `examora-questions-${utcToday()}.${format}`,
      writeQuestionFile(found, format),
      format === 'csv' ? undefined : 'application/json',
    )
  }
  return (
    <Card className="flex flex-col gap-3">
      <div className="flex flex-wrap items-center gap-2">
        <SearchField label="Filter questions…" value={search} onValueChange={setSearch} />
        <SegmentedControl
          label="Format of the file"
          className="ml-auto"
          value={format}
          onValueChange={setFormat}
          options={[
            { value: 'json', label: 'JSON' },
            { value: 'csv', label: 'CSV' },
          ]}
        />
      </div>
      <div className="flex items-center justify-between">
        <Button
          variant="ghost"
          size="sm"
          onClick={() => setChosen(isWhole ? [] : rows.map(({ id }) => id))}
        >
          {isWhole ? 'Deselect All' : 'Select All'}
        </Button>
        <Button disabled={rows.length === 0} onClick={save}>
          <Download aria-hidden /> Export {chosen.length || rows.length}
          {readOn && chosen.length === 0 && '+'}
        </Button>
      </div>
      <QueryView
        query={query}
        empty={<p className="py-6 text-center text-muted-foreground">No questions found</p>}
      >
        {(found) => (
          <div className="flex max-h-120 flex-col gap-2.5 overflow-y-auto">
            <CheckboxList
              value={chosen}
              onValueChange={setChosen}
              options={found.map((question) => ({
                value: question.id,
                label: textOf(question) || '—',
                description: `${question.type} • ${question.difficulty} • ${question.points} pts`,
              }))}
            />
            {readOn && (
              <Button variant="ghost" size="sm" onClick={() => void readOn()}>
                Show more
              </Button>
            )}
          </div>
        )}
      </QueryView>
    </Card>
  )
}
