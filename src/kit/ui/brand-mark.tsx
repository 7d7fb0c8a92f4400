import './brand-mark.css'

/** The track's outer lanes. The sign of the product, beside its name in words. */
export const BrandMark = () => (
  <svg class="m-mark" viewBox="0 0 32 32" aria-hidden="true">
    <rect width="32" height="32" rx="10" />
    <path d="M0 24.5a7.5 7.5 0 0 1 7.5 7.5M0 15.5A16.5 16.5 0 0 1 16.5 32M0 6.5A25.5 25.5 0 0 1 25.5 32M0-2.5A34.5 34.5 0 0 1 34.5 32" />
  </svg>
)
