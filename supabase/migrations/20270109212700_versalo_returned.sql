-- What reviewers sent back, which is little among thousands.
create index on public.versalo_segments (translation_id) where review_status in ('rejected', 'changes_requested');
