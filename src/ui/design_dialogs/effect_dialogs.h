// Opens the dialogs of effects and generators, on the selection of the current page. There must be a page.
#pragma once

class CVX_VornWorkspaceUI;

// Whether what works on outlines can work on the selection: tells so when that holds only pictures.
bool HasOutlines(CVX_VornWorkspaceUI& workspace);

// Distortions
void On3dRotate(CVX_VornWorkspaceUI& workspace);
void OnArch(CVX_VornWorkspaceUI& workspace);
void OnBarrelDistortion(CVX_VornWorkspaceUI& workspace);
void OnBridgeWarp(CVX_VornWorkspaceUI& workspace);
void OnBulge(CVX_VornWorkspaceUI& workspace);
void OnCanned(CVX_VornWorkspaceUI& workspace);
void OnPerspective(CVX_VornWorkspaceUI& workspace);
void OnRandomEdge(CVX_VornWorkspaceUI& workspace);
void OnSphericalMap(CVX_VornWorkspaceUI& workspace);
void OnTitleCrawl(CVX_VornWorkspaceUI& workspace);
void OnWave(CVX_VornWorkspaceUI& workspace);
void OnWrapper(CVX_VornWorkspaceUI& workspace);

// Shadows and outlines
void OnCastShadow(CVX_VornWorkspaceUI& workspace);
void OnDropShadow(CVX_VornWorkspaceUI& workspace);
void OnExtrude(CVX_VornWorkspaceUI& workspace);
void OnOffsetPath(CVX_VornWorkspaceUI& workspace);
void OnShadowLayer(CVX_VornWorkspaceUI& workspace);

// What objects keep as part of their look
void OnLattice(CVX_VornWorkspaceUI& workspace);
void OnLineFill(CVX_VornWorkspaceUI& workspace);
void OnPierce(CVX_VornWorkspaceUI& workspace);
void OnRhinestones(CVX_VornWorkspaceUI& workspace);

// Objects combined and arranged
void OnKnockout(CVX_VornWorkspaceUI& workspace);
void OnNest(CVX_VornWorkspaceUI& workspace);
void OnObjectOnPath(CVX_VornWorkspaceUI& workspace);
void OnSymmetricalMirror(CVX_VornWorkspaceUI& workspace);

// New objects
void OnBarcodeGenerator(CVX_VornWorkspaceUI& workspace);
void OnPuzzleGenerator(CVX_VornWorkspaceUI& workspace);
void OnQRCode(CVX_VornWorkspaceUI& workspace);
