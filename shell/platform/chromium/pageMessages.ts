/** What the page's script and the shell write to each other, as JSON. */
export interface PageCall {
  id: number
  message: string
  payload?: unknown
}

export type ShellMessage =
  { id: number; answer?: unknown; error?: string } | { event: string; payload: unknown }
