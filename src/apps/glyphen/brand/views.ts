/**
 * Places the brand icon editor at 'brand', loaded on demand.
 */
export default [{ at: 'brand', load: () => import('./BrandIconEditor.tsx') }]
