import type { Paper } from '#lib/papers/paper.ts'
import { findPages } from '#lib/papers/writePdf.ts'

/** Finds the pages of a paper beside the window, so that nobody who types waits for it. */
addEventListener('message', async ({ data }: MessageEvent<{ id: number; paper: Paper }>) => {
  const { id, paper } = data
  try {
    postMessage({ id, ...(await findPages(paper)) })
  } catch (error) {
    postMessage({ id, failure: String(error) })
  }
})
