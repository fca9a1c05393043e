import { useDealFlowState } from '../records/dealFlow.ts'

/** Where the fund's days begin; on this device where the workspace doesn't say. */
export const useZone = (): string =>
  useDealFlowState().zone ?? Intl.DateTimeFormat().resolvedOptions().timeZone
