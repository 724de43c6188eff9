/*
 * Moves to the address that `otherThanModern` answers for the current query, if any, leaving no
 * history entry.
 */
import { otherThanModern } from "../../core/invoices/builder-choice.ts";

const other = otherThanModern(location.search);
if (other) location.replace(other);
