/*
 * Narrows the built-in tests by department and search text, and hands the rest to the grid. Both
 * choices are local state, and the list is worked out anew on each render.
 */
import { useState } from 'react'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { matchesSearch } from '#lib/text.ts'
import { FilterChips } from '../parts/FilterChips.tsx'
import { ReadyTestGrid } from './ReadyTestGrid.tsx'
import { type Department, departments, readyTests } from './readyTests.ts'

/**
 * Object.entries types its keys as plain strings, so the cast brings them back to Department. The
 * "as const" keeps 'all' from widening to string.
 */
const options = [
  { value: 'all' as const, label: 'All' },
  ...Object.entries(departments).map(([value, label]) => ({ value: value as Department, label })),
]

/** Ready-made tests by the department that hires. */
export default function TemplateGallery() {
  const [department, setDepartment] = useState<Department | 'all'>('all')
  const [search, setSearch] = useState('')
  // A test has to pass both conditions; 'all' switches off only the first.
  const tests = readyTests.filter(
    (test) =>
      (department === 'all' || test.department === department) &&
      matchesSearch(search, [test.title, test.description, ...test.tags]),
  )
  return (
    <>
      <Toolbar>
        <SearchField label="Search templates" value={search} onValueChange={setSearch} />
        <FilterChips
          label="Department"
          options={options}
          value={department}
          onValueChange={setDepartment}
        />
      </Toolbar>
      <ReadyTestGrid tests={tests} />
    </>
  )
}
