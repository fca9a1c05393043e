import { Copy, LayoutTemplate, Library, Pencil, Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Card } from '#core/ui/Card.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { type TestCategory, testCategories } from '#lib/assessments/vocabulary.ts'
import { matchesSearch } from '#lib/text.ts'
import { ReadyTestGrid } from '../library/ReadyTestGrid.tsx'
import { readyTests } from '../library/readyTests.ts'
import { CategoryChip, DifficultyChip, Tags } from '../parts/chips.tsx'
import { FilterChips } from '../parts/FilterChips.tsx'
import { useExamora } from '../parts/useExamora.ts'
import { type AssessmentTest, copyTest, tests, useExamoraTests } from '../records/tests.ts'

const order: TestCategory[] = [
  'cognitive',
  'iq',
  'personality',
  'programming',
  'role_specific',
  'language',
  'situational_judgment',
  'software_skills',
  'typing_speed',
]
const options = [
  { value: 'all' as const, label: 'All' },
  ...order.map((value) => ({ value, label: testCategories[value].label })),
]

export default function TestLibrary() {
  return <Tests />
}

/** The workspace's tests, and below them those that come with the app. */
export function Tests({ only }: { only?: TestCategory }) {
  const { workspaceId } = useExamora()
  const { open } = useFrame()
  const { query } = useExamoraTests(workspaceId)
  const [chosen, setChosen] = useState<TestCategory | 'all'>(only ?? 'all')
  const [search, setSearch] = useState('')
  const fits = (test: Pick<AssessmentTest, 'title' | 'description' | 'category' | 'tags'>) =>
    (chosen === 'all' || test.category === chosen) &&
    matchesSearch(search, [test.title, test.description, ...test.tags])
  const add: Command = {
    id: 'test.add',
    label: 'New test',
    icon: Plus,
    shortcut: 'n',
    run: () => open('test-builder'),
  }
  useCommands([add])
  const ready = readyTests.filter(fits)
  return (
    <>
      <Toolbar>
        <SearchField label="Search tests" value={search} onValueChange={setSearch} />
        <CommandButton command={add} variant="default" className="ml-auto" />
        {!only && (
          <FilterChips
            className="basis-full"
            label="Category"
            options={options}
            value={chosen}
            onValueChange={setChosen}
          />
        )}
      </Toolbar>
      <QueryView
        query={query}
        failure="The tests could not be loaded."
        isEmpty={(rows) => !rows.some(fits)}
        empty={
          <EmptyState
            isSecondOffer
            icon={Library}
            title={search || chosen !== 'all' ? 'No tests found' : 'No tests yet'}
            description="A test is a set of questions. An assessment is made of one or several."
            command={add}
            secondaryAction={{ label: 'See templates', onClick: () => open('templates') }}
          />
        }
      >
        {(rows) => (
          <div className="@container">
            <div className="grid @2xl:grid-cols-2 @4xl:grid-cols-3 gap-3">
              {rows.filter(fits).map((test) => (
                <TestCard
                  key={test.id}
                  test={test}
                  onOpen={() => open(`test-builder/${test.id}`)}
                />
              ))}
            </div>
          </div>
        )}
      </QueryView>
      {ready.length > 0 && (
        <section className="mt-4 flex flex-col gap-3">
          <h2 className="flex items-center gap-2 font-medium">
            <LayoutTemplate aria-hidden className="size-4 text-muted-foreground" />
            Ready-made
          </h2>
          <ReadyTestGrid tests={ready} />
        </section>
      )}
    </>
  )
}

function TestCard({ test, onOpen }: { test: AssessmentTest; onOpen: () => void }) {
  const { id, title, description, category, difficulty, duration_minutes, question_count } = test
  const commands: Command[] = [
    { id: `test.open.${id}`, label: 'Edit', icon: Pencil, run: onOpen },
    { id: `test.copy.${id}`, label: 'Make a copy', icon: Copy, run: () => copyTest(test) },
    {
      id: `test.remove.${id}`,
      label: 'Delete test…',
      icon: Trash2,
      destructive: true,
      run: async () => {
        const isSure = await confirm({
          title: `Delete “${title}”?`,
          description:
            'Its questions go with it. Whoever has begun keeps theirs; assessments that use it need another test before anybody can be invited again.',
          confirmLabel: 'Delete',
          destructive: true,
        })
        if (isSure) await tests.remove(id)
      },
    },
  ]
  return (
    <Card interactive className="relative flex flex-col gap-2">
      <span className="flex items-center justify-between">
        <CategoryChip value={category} />
        <CommandMenu label="More" commands={commands} className="relative z-1" />
      </span>
      <h2 className="font-medium">
        <button type="button" onClick={onOpen} className="text-start after:absolute after:inset-0">
          {title}
        </button>
      </h2>
      {description && <p className="line-clamp-2 text-muted-foreground">{description}</p>}
      <p className="flex items-center gap-2 text-muted-foreground text-xs">
        {duration_minutes}m · {question_count} Qs
        <DifficultyChip value={difficulty} />
      </p>
      <Tags tags={test.tags} />
    </Card>
  )
}
