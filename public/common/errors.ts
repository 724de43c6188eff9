/** What a caught value has to say for itself. */
export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));
