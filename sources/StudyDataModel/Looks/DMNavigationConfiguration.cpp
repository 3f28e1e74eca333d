#include "StudyDataModel/Looks/DMNavigationConfiguration.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "StudyDataModel/Hanging/DMDisplaySet.h"

bool DMNavigationConfiguration::NavigatesOverAllSeries(const DMDisplaySet& displaySet) const {
    return ContainsModality(displaySet.GetSeries()->GetAttributeValue(tag::Modality).value_or(""));
}
