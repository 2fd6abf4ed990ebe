/*
 * Takes readings of memory and processor for diagnostic reports: one function describes the
 * machine, the other adds up the metrics of the processes. Each call reads afresh, and nothing is
 * kept between calls.
 */
import { cpus, freemem, totalmem } from 'node:os';
import { readProcessMetrics } from '#platform/machine/process-metrics.ts';

export interface DeviceDiagnosticContext {
  free_mem_gb: number;
  total_mem_gb: number;
  cpu_model: string;
}

export interface ProcessDiagnosticSample {
  free_mem_gb: number;
  /** Null where the system promises memory without counting, as Linux does. */
  commit_free_gb: number | null;
  /** Of all processes of Orvo; null where the system doesn't tell. */
  app_mem_gb: number | null;
  app_cpu_pct: number | null;
}

/**
 * Counts in units of 1024³ bytes and keeps one decimal: 1,600,000,000 bytes give 1.5.
 */
const gigabytes = (bytes: number) => Math.round((bytes / 1024 ** 3) * 10) / 10;

export function deviceDiagnosticContext(): DeviceDiagnosticContext {
  return {
    free_mem_gb: gigabytes(freemem()),
    total_mem_gb: gigabytes(totalmem()),
    cpu_model: cpus()[0]?.model ?? 'unknown',
  };
}

export function processDiagnosticSample(): ProcessDiagnosticSample {
  const processes = readProcessMetrics();
  const sum = (key: 'memoryKb' | 'cpuPercent') => processes.reduce((total, one) => total + one[key], 0);
  // An empty list adds up to 0, which would read as no use at all; null says that nothing was
  // measured.
  const isKnown = processes.length > 0;
  return {
    free_mem_gb: gigabytes(freemem()),
    commit_free_gb: null,
    app_mem_gb: isKnown ? gigabytes(1024 * sum('memoryKb')) : null,
    app_cpu_pct: isKnown ? Math.round(sum('cpuPercent')) : null,
  };
}
