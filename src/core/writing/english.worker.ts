import type { EnglishAnswer, EnglishQuestion } from './checkEnglish.ts'
import { lintInItsDialect } from './lintInItsDialect.ts'

addEventListener('message', async ({ data }: MessageEvent<EnglishQuestion>) => {
  const answer = (result: Omit<EnglishAnswer, 'id'>) => postMessage({ id: data.id, ...result })
  try {
    answer({ lints: await lintInItsDialect(data) })
  } catch (error) {
    answer({ failure: String(error) })
  }
})
