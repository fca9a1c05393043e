-- Each sealed month is checked every night, and the list of them says when that was last.
create index on public.ledgra_reconciliation_archive_verifications (company_id, ran_at desc);
