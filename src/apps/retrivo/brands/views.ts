/**
 * Offers the brand board as the brands screen, loaded on demand.
 */
export default [{ at: 'brands', load: () => import('./BrandBoard.tsx') }]
