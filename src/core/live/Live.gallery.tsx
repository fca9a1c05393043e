import { useState } from 'react'
import { Specimen } from '#core/ui/gallery/Specimen.tsx'
import type { Question, Refusal } from './asides.ts'
import { KeptNotices, type Unstored } from './KeptNotices.tsx'
import { SyncChip } from './SyncChip.tsx'

const asked: Question[] = [
  {
    changeId: 'a',
    rowId: '1',
    name: 'Warehouse refit',
    fields: [
      { field: 'title', own: 'Warehouse refit, north wing', theirs: 'Warehouse refit 2027' },
    ],
    isDeleted: false,
  },
  {
    changeId: 'b',
    rowId: '2',
    name: 'Framework agreement with the municipality of Søndre Nordstrand',
    fields: [
      {
        field: 'notes',
        own: 'They want the tiles in red, and an offer for the gutters by Friday. Call Marit first.',
        theirs: null,
      },
    ],
    isDeleted: false,
  },
  { changeId: 'c', rowId: '3', name: 'Bridge inspection', fields: [], isDeleted: true },
]
const refused: Refusal[] = [
  {
    changeId: 'd',
    rowId: '4',
    name: 'Roof of the old school',
    count: 1,
    reason: 'Something that this belongs to no longer exists.',
    words: 'Red tiles, by Friday',
  },
  {
    changeId: 'e',
    rowId: '5',
    name: 'Barn',
    count: 12,
    reason: 'You may not change this.',
    words: '',
  },
]

/** What a list says of changes that aren't stored, each line with its own answer. */
export default function LiveGallery() {
  const [questions, setQuestions] = useState<readonly Question[]>(asked)
  const [refusals, setRefusals] = useState<readonly Refusal[]>(refused)
  const [failure, setFailure] = useState<string | undefined>('Can’t reach the backend.')
  const without = (given: readonly Refusal[]) =>
    setRefusals((held) => held.filter((one) => !given.includes(one)))
  const list: Unstored = {
    questions,
    refusals,
    failure,
    answer: (given) => setQuestions((held) => held.filter((one) => !given.includes(one))),
    tryAgain: without,
    giveUp: without,
    retry: () => setFailure(undefined),
    discard: () => setFailure(undefined),
  }
  return (
    <>
      <Specimen title="What waits for its author">
        <div className="w-full overflow-hidden rounded-lg border">
          <KeptNotices list={list} field="deal" />
        </div>
      </Specimen>
      <Specimen title="In an app’s title bar">
        <SyncChip lists={[{ field: 'deal', list: { ...list, waitingCount: 0 } }]} />
        <SyncChip
          lists={[
            {
              field: 'deal',
              list: { ...list, questions: [], refusals: [], failure: undefined, waitingCount: 2 },
            },
          ]}
        />
      </Specimen>
    </>
  )
}
