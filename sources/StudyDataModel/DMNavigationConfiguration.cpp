#include "StudyDataModel/DMNavigationConfiguration.h"

#include "DicomDataModel/DicomTags.h"
#include "StudyDataModel/DMDisplaySet.h"

bool DMNavigationConfiguration::NavigatesOverAllSeries(const DMDisplaySet& displaySet) const {
    return ContainsModality(displaySet.GetSeries()->GetAttributeValue(tag::Modality).value_or(""));
}
