import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'test-library', load: () => import('./TestLibrary.tsx') },
  { at: 'personality', load: () => import('./PersonalityTests.tsx') },
  { at: 'test-builder', load: () => import('./TestBuilder.tsx') },
] satisfies FeatureView[]
