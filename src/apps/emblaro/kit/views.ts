/**
 * Pairs each path with a loader that imports its screen only when called.
 */
export default [
  { at: 'kit/variants', load: () => import('./VariantView.tsx') },
  { at: 'kit/mockups', load: () => import('./MockupView.tsx') },
  { at: 'kit/colors', load: () => import('./ColorsAndFonts.tsx') },
  { at: 'kit/vision', load: () => import('./VisionView.tsx') },
]
