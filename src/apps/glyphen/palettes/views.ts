export default [{ at: 'palettes', load: () => import('./PaletteView.tsx') }]
