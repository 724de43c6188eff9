/*
 * Leaves the whole page to enterRole, for the admin role.
 */
import { enterRole } from "../enter-role.ts";

enterRole("admin");
