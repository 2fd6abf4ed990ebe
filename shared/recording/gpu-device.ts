/** A graphics card that speech recognition could run on. */
export interface GpuDevice {
  index: number;
  name: string;
  description: string;
  type: 'gpu' | 'igpu';
  memory_free: number;
  memory_total: number;
}
