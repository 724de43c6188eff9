/** The form, the profile and the job menu: a bundle of their own, which arrives once the list stands. */

export const loadSheets = () => import("./sheets.ts");

export const openNewJob = async (customerId?: string, date?: string) =>
  (await loadSheets()).openNewJob(customerId, date);
export const openNewAppointment = async (customerId?: string, date?: string) =>
  (await loadSheets()).openNewAppointment(customerId, date);
export const openJobProfile = async (id: string) => (await loadSheets()).openJobProfile(id);
export const openJobMenu = async (id: string, x: number, y: number) =>
  (await loadSheets()).openJobMenu(id, x, y);
