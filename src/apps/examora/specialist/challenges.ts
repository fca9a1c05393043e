/*
 * Keeps the coding challenges of a workspace and turns one into a question for a test. The hook
 * lists them newest first and passes on the functions that change them. Test cases are held as
 * loose JSON, so casesOf reads them into full objects before questionOf splits them between what
 * the question shows and what its solution keeps.
 */
import type { Json, Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'
import { readBoolean, readList, readObject, readText } from '#lib/read.ts'
import type { QuestionDraft } from '../records/tests.ts'

export type CodingChallenge = Row<'examora_coding_challenges'>

/**
 * The shape after reading: casesOf fills each field, so users of it need no checks for missing
 * ones.
 */
export interface TestCase {
  id: string
  input: string
  expected_output: string
  is_hidden: boolean
  description: string
}

export const languages: Record<string, { label: string; extension: string; color: string }> = {
  javascript: { label: 'JavaScript', extension: 'js', color: '#eab308' },
  typescript: { label: 'TypeScript', extension: 'ts', color: '#3b82f6' },
  python: { label: 'Python', extension: 'py', color: '#10b981' },
  sql: { label: 'SQL', extension: 'sql', color: '#f97316' },
  html_css: { label: 'HTML/CSS', extension: 'html', color: '#ef4444' },
}

export const starterCode: Record<string, string> = {
  javascript:
    '// Write your solution here\nfunction solve(input) {\n  // Your code\n  return input;\n}\n\n// Do not modify below\nmodule.exports = solve;',
  typescript:
    '// Write your solution here\nfunction solve(input: string): string {\n  // Your code\n  return input;\n}\n\nexport default solve;',
  python:
    '# Write your solution here\ndef solve(input: str) -> str:\n    # Your code\n    return input',
  sql: '-- Write your SQL query here\nSELECT *\nFROM table_name\nWHERE condition;',
  html_css:
    '<!-- Write your HTML here -->\n<div class="container">\n  <h1>Hello World</h1>\n</div>\n\n<style>\n.container {\n  /* Your styles */\n}\n</style>',
}

const challenges = defineRecords({
  table: 'examora_coding_challenges',
  key: 'examora-coding-challenges',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
  messages: {
    added: 'Challenge created',
    updated: 'Challenge updated',
    removed: 'Challenge deleted',
    refused: 'Failed',
  },
})

/**
 * Only the list is bound to the workspace given here; the three changing functions are handed on
 * as the record set defines them.
 */
export function useCodingChallenges(workspaceId: string) {
  const { rows, query, isLoading } = challenges.useList(workspaceId)
  return {
    challenges: rows,
    query,
    isLoading,
    createChallenge: challenges.add,
    updateChallenge: challenges.update,
    deleteChallenge: challenges.remove,
  }
}

/**
 * Fields are read one by one with a fallback, so an incomplete case still comes out whole. A
 * missing id is made from the position, counted from zero: the third case becomes tc-2. Such an id
 * belongs to the place, not the case, and shifts when an earlier case goes.
 */
export const casesOf = ({ test_cases }: Pick<CodingChallenge, 'test_cases'>): TestCase[] =>
  readList(test_cases)
    .map(readObject)
    .map((each, i) => ({
      id: readText(each.id, `tc-${i}`),
      input: readText(each.input, ''),
      expected_output: readText(each.expected_output, ''),
      is_hidden: readBoolean(each.is_hidden, false),
      description: readText(each.description, ''),
    }))

/** A challenge as a question of a test. Candidates see its open cases; solution and hidden ones help whoever grades. */
export function questionOf(challenge: CodingChallenge): QuestionDraft {
  const cases = casesOf(challenge)
  const { title, description, language, starter_code, solution_code, difficulty, tags } = challenge
  // Whatever is put into content is meant for candidates, so hidden cases are filtered out there
  // and open ones are cut down to input and expected output. With three cases of which one is
  // hidden, content gets two examples and solution all three. An empty title or description is
  // dropped before joining, which avoids stray blank lines.
  return {
    type: 'code',
    content: {
      text: [title, description].filter(Boolean).join('\n\n'),
      language,
      starter_code,
      examples: cases
        .filter(({ is_hidden }) => !is_hidden)
        .map(({ input, expected_output }) => ({ input, expected_output })),
    },
    points: 10,
    difficulty,
    category: 'programming',
    tags,
    solution: { model: solution_code, cases: cases as unknown as Json },
  }
}
