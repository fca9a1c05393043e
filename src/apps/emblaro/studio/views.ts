/**
 * Ties "icons" to the studio's screen, imported once load is called.
 */
export default [{ at: 'icons', load: () => import('./IconStudio.tsx') }]
