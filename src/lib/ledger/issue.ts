/** One finding of a finance check. */
export interface ValidationIssue<Code extends string = string> {
  code: Code
  message: string
  severity?: 'error'
  /** The line it is about, counted from 0. */
  lineIndex?: number
}
