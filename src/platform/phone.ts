import { openLink } from './links'

/** Opens the phone's dialler with the number filled in. */
export const dial = (number: string) => openLink(`tel:${number.replace(/[^\d+*#,]/g, '')}`)
