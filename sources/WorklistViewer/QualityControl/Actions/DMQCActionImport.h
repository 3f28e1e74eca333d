#pragma once

#include "LumedraDataModel/Operations/OwnedStudy.h"
#include "WorklistViewer/QualityControl/Actions/DMQCActionMove.h"

#include <set>

// Stores loaded images of one patient, from a disc say, in the archive, under a patient and study of the user's choice.
// Those that the archive holds already count as failed.
class DMQCActionImport : public DMQCActionMove {
public:
    DMQCActionImport(const std::string& description, const DMArchiveLocation& location, const Images& images);

    bool IsAllowed(bool expertUser) const override; // everybody, unless the images belong to several patients
    bool IsValid() const override { return valid && !sources.empty(); }
    int GetTransactionCount() const override { return static_cast<int>(imagesLeft.size()); }
    void SetHint(int targetLevel, bool newPatient) override;
    void CheckTarget(Attributes& values) override;
    bool AreSourcesArchived() const override { return false; }

    // That the archive held already, as far as it tells
    struct PresentImages {
        std::string owners;
        std::size_t inOtherStudies = 0; // alone: each may be another image with the same UID
    };
    PresentImages DescribePresentImages() const;

protected:
    void RemoveUnchangedAttributes() override;
    void ListTransactions() override;
    void RunTransaction() override;
    void DropTransactions() override { imagesLeft.clear(); }

private:
    std::set<std::string> GetOwnStudies() const; // those that the images are of
    // Who else has a part of the studies
    std::optional<std::string> FindOtherOwner(const std::string& patientId) const;
    void CheckAccessionNumbers(const std::string& patientId);
    void CheckStoredPart(const std::string& accessionNumber);
    void CheckStoredParts();
    Attributes GetNewValues(const DMImage& image) const;
    void StoreImage(const DMImage& image);

    std::vector<platform::WeakPointer<DMImage>> imagesLeft; // the last one first
    StudiesOfImages presentImages;                          // before the import
};
