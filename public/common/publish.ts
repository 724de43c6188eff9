/** Puts a module's object on the window under its fixed name, for the phone, other pages' controls and late modules. */
export function publish(name: string, value: unknown): void {
  (globalThis as Record<string, unknown>)[name] = value;
}

export function publishAll(named: Record<string, unknown>): void {
  for (const [name, value] of Object.entries(named)) publish(name, value);
}

/** A page-wide function that a screen may or may not have published. */
export function published<T>(name: string): T | undefined {
  return (globalThis as Record<string, unknown>)[name] as T | undefined;
}
