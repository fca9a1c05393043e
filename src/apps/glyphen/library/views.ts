export default [{ at: 'icons', load: () => import('./IconLibrary.tsx') }]
