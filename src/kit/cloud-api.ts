/** Where the cloud answers, such as `https://cloud.example`. Set with `VITE_CLOUD_API` when the site is built. */
export const CLOUD_API = String(import.meta.env?.['VITE_CLOUD_API'] ?? 'https://cloud.invalid')
