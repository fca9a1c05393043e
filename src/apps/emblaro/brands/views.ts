/**
 * Makes the brand board available at 'brands', imported only once load is called.
 */
export default [{ at: 'brands', load: () => import('./BrandLogoBoard.tsx') }]
