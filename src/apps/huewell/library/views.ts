export default [{ at: 'themes', load: () => import('./ThemeLibrary.tsx') }]
