/*
 * Starts the report page as soon as its script runs.
 */
import { startReports } from './reports.page.ts';

startReports();
