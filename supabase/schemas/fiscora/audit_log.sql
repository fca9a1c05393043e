-- For functions: an entry in the caller's name. A company that is being deleted has no log left to keep.
create or replace function app.log_finance(
  p_company_id uuid, p_entity_type text, p_entity_id text, p_action text,
  p_changes jsonb default '{}', p_area text default 'accounting'
) returns void language sql security definer set search_path = '' as $$
  insert into public.ledgra_audit_log (company_id, user_id, entity_type, entity_id, action, changes, area)
  select id, auth.uid(), p_entity_type, p_entity_id, p_action, coalesce(p_changes, '{}'), p_area
  from public.ledgra_companies where id = p_company_id
$$;
