/*
 * Lists the two quiz pages by path, each imported when `load` is called.
 */
import type { OutsidePage } from '#core/outside/outsidePages.ts'

export default [
  { path: '/quiz/:token', load: () => import('./quiz/QuizPage.tsx') },
  { path: '/quiz/practice/:code', load: () => import('./quiz/PracticePage.tsx') },
] satisfies OutsidePage[]
