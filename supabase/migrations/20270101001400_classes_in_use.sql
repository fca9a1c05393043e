-- A share class that something still names can't be deleted: the holders, grants and entries would
-- lose what they are about. Archiving keeps it out of the way.
create function app.keep_used_class() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  -- A company that is being deleted takes its classes along.
  if exists (select from public.sharewick_companies where id = old.company_id) and (
    exists (select from public.sharewick_shareholders where share_class_id = old.id)
    or exists (select from public.sharewick_option_grants where share_class_id = old.id)
    or exists (select from public.sharewick_warrants where share_class_id = old.id)
    or exists (select from public.sharewick_transactions where share_class_id = old.id)
    or exists (select from public.sharewick_funding_rounds
      where share_class_id = old.id or pool_target_share_class_id = old.id)
  ) then
    raise exception 'The class "%" is in use. Archive it instead.', old.name using errcode = '23503';
  end if;
  return old;
end $$;
create trigger keep_used before delete on public.sharewick_share_classes
  for each row execute function app.keep_used_class();
