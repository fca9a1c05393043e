/*
 * Keeps the search text for the candidate board. The toolbar field writes it and CandidateBoard
 * receives it as a prop, so both work from the same value.
 */
import { useState } from 'react'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { CandidateBoard } from './CandidateBoard.tsx'

/** How far each candidate has come. */
export default function CandidatePipeline() {
  const [search, setSearch] = useState('')
  return (
    <div className="flex h-full min-h-0 flex-col gap-5 pt-4 pb-5">
      <Toolbar className="px-6">
        <SearchField label="Search candidates" value={search} onValueChange={setSearch} />
      </Toolbar>
      <CandidateBoard hasMoves search={search} className="px-6 pb-4" />
    </div>
  )
}
