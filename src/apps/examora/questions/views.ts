/*
 * Names two views and loads the code of each only on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'question-bank', load: () => import('./QuestionBank.tsx') },
  { at: 'import-export', load: () => import('./QuestionBankImportExport.tsx') },
] satisfies FeatureView[]
