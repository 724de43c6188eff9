export { deleteWorker } from "./remove.ts";
export { onWorkerSaved, openWorkerForm } from "./worker-form.ts";
