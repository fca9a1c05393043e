/**
 * Lists the view at 'logos', whose code is fetched when `load` runs.
 */
export default [{ at: 'logos', load: () => import('./LogoList.tsx') }]
