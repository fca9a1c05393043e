import { existsSync, readFileSync, writeFileSync } from 'node:fs'

/** How the tests of a file went. */
export interface FileResult {
  path: string
  passed: number
  failed: number
  skipped: number
  /** What passed at a later try only, and why not at the first one. */
  unsteady: string[]
}

export const readResults = (file?: string): FileResult[] =>
  file && existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : []

export const writeResults = (file: string, results: FileResult[]) =>
  writeFileSync(file, JSON.stringify(results))

/** What is known once some of the files have run again: their latest result, and what failed before. */
export const joinResults = (earlier: FileResult[], latest: FileResult[]): FileResult[] => [
  ...earlier.filter(({ path }) => !latest.some((file) => file.path === path)),
  ...latest.map((file) => {
    const before = earlier.find(({ path }) => path === file.path)
    return before ? { ...file, unsteady: [...before.unsteady, ...file.unsteady] } : file
  }),
]
