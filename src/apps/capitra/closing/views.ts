/*
 * Maps view addresses to functions that import their component, so a view's module is requested
 * only when its `load` is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

/**
 * An address needn't mirror the folder: `legal/risks` loads from `./risks`. With `satisfies`,
 * entries are checked against FeatureView while the array keeps its own inferred type.
 */
export default [
  { at: 'closing/commitment_ledger', load: () => import('./commitments/CommitmentLedger.tsx') },
  { at: 'closing/closing_tracker', load: () => import('./papers/ClosingTracker.tsx') },
  { at: 'closing/round_close_ops', load: () => import('./checklist/RoundCloseOps.tsx') },
  { at: 'closing/war_room', load: () => import('./plan/DealRoomWarRoom.tsx') },
  { at: 'closing/postclose', load: () => import('./afterClose/PostClosePlaybook.tsx') },
  { at: 'legal/entities', load: () => import('./legal/LegalView.tsx') },
  { at: 'legal/compliance', load: () => import('./legal/ComplianceView.tsx') },
  { at: 'legal/risks', load: () => import('./risks/RiskRegister.tsx') },
  { at: 'journal/diary', load: () => import('./journal/FundraiseJournal.tsx') },
  { at: 'journal/expenses', load: () => import('./expenses/FundraiseExpenses.tsx') },
  { at: 'board/board_prep', load: () => import('./board/BoardMeetingPrep.tsx') },
] satisfies FeatureView[]
