#include "session/SystemData.h"

#include "text/json/JsonRecord.h"

namespace solvane::service::messagecomposer {

JSON_WRITTEN_RECORD(ProcessorUsage, usage)
JSON_WRITTEN_RECORD(PerformanceInfos, performanceInfo)

} // namespace solvane::service::messagecomposer
