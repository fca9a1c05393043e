/*
 * Lists the views of this area, each with its path and a function that imports its module. The
 * imports are dynamic, so a view's code is loaded when its function is called and not together
 * with this list.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

/**
 * The path and the folder are independent: 'simulator/waterfall' loads from ./sale. Moving a
 * module changes only its import. With satisfies, each entry is checked against FeatureView while
 * the array keeps its own narrower type.
 */
export default [
  { at: 'simulator/round', load: () => import('./round/RoundSimulator.tsx') },
  { at: 'simulator/scenarios', load: () => import('./plans/ScenarioPlans.tsx') },
  { at: 'simulator/captable', load: () => import('./capTable/CapTableView.tsx') },
  {
    at: 'simulator/convertible_modeler',
    load: () => import('./capTable/ConvertibleModeler.tsx'),
  },
  { at: 'simulator/waterfall', load: () => import('./sale/LiquidationWaterfall.tsx') },
  { at: 'simulator/exits', load: () => import('./sale/ExitModelling.tsx') },
  { at: 'simulator/round_economics', load: () => import('./sale/RoundEconomics.tsx') },
  { at: 'simulator/equity_vesting', load: () => import('./capTable/EquityVesting.tsx') },
  { at: 'termsheet/terms', load: () => import('./termSheets/TermSheetBuilder.tsx') },
  { at: 'termsheet/ts_compare', load: () => import('./termSheets/TermSheetCompare.tsx') },
  { at: 'termsheet/ts_analyzer', load: () => import('./termSheets/TermSheetAnalyzer.tsx') },
  { at: 'termsheet/val_defense', load: () => import('./termSheets/ValuationDefense.tsx') },
  { at: 'competitive/benchmarks', load: () => import('./market/DealBenchmarks.tsx') },
] satisfies FeatureView[]
