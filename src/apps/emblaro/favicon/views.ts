/**
 * Ties the path "favicon" to its view, imported when load is called.
 */
export default [{ at: 'favicon', load: () => import('./FaviconGenerator.tsx') }]
