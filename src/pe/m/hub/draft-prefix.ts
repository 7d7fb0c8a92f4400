/** What teachers have not handed in yet lies under it: the shell's keys, which the hub looks through. */
export const DRAFT_PREFIX = 'pe-m-form-draft:'
