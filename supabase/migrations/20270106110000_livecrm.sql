-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.dealwright_merge_contacts(p_primary_id uuid, p_duplicate_ids uuid[]) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v_primary public.dealwright_contacts;
  v_count int;
begin
  select * into v_primary from public.dealwright_contacts where id = p_primary_id and deleted_at is null for update;
  if v_primary.id is null then raise exception 'Primary contact not found' using errcode = 'PT404'; end if;
  perform app.dealwright_require(v_primary.workspace_id, 'editor');
  if p_primary_id = any (p_duplicate_ids) then
    raise exception 'A contact can’t be merged into itself.' using errcode = 'PT422';
  end if;
  perform set_config('app.is_quiet', 'on', true);
  -- A second address or number has no field of its own. It can be read in the history of what they bought.
  insert into public.dealwright_activities (workspace_id, deal_id, type, title, description, completed_at, created_by)
  select c.workspace_id, (
      select d.id from public.dealwright_deals d
      where d.contact_id in (c.id, v_primary.id) and d.workspace_id = c.workspace_id and d.deleted_at is null
      order by d.contact_id = c.id desc, d.created_at desc limit 1),
    'note', left('Merged contact: ' || coalesce(nullif(c.name, ''), c.email), 1000), concat_ws(E'\n', nullif(c.email, ''), nullif(c.phone, '')), now(), auth.uid()
  from public.dealwright_contacts c
  where c.workspace_id = v_primary.workspace_id and c.id = any (p_duplicate_ids) and c.deleted_at is null
    and (lower(c.email) not in ('', lower(v_primary.email)) or c.phone not in ('', v_primary.phone));
  update public.dealwright_deals set contact_id = v_primary.id, contact_name = v_primary.name, contact_email = v_primary.email
  where workspace_id = v_primary.workspace_id and contact_id = any (p_duplicate_ids);
  update public.dealwright_email_sends set contact_id = v_primary.id
  where workspace_id = v_primary.workspace_id and contact_id = any (p_duplicate_ids);
  -- What only a duplicate knew isn't lost; what the primary says itself stays.
  update public.dealwright_contacts p set
    name = coalesce(nullif(p.name, ''), d.name, ''), email = coalesce(nullif(p.email, ''), d.email, ''),
    phone = coalesce(nullif(p.phone, ''), d.phone, ''), company = coalesce(nullif(p.company, ''), d.company, ''),
    company_id = coalesce(p.company_id, d.company_id), avatar_url = coalesce(p.avatar_url, d.avatar_url),
    tags = p.tags || array(select distinct tag from public.dealwright_contacts c, unnest(c.tags) tag
      where c.workspace_id = p.workspace_id and c.id = any (p_duplicate_ids) and tag <> all (p.tags))
  from (
    select min(nullif(name, '')) as name, min(nullif(email, '')) as email, min(nullif(phone, '')) as phone,
      min(nullif(company, '')) as company, min(company_id) as company_id, min(avatar_url) as avatar_url
    from public.dealwright_contacts where workspace_id = v_primary.workspace_id and id = any (p_duplicate_ids) and deleted_at is null) d
  where p.id = v_primary.id;
  update public.dealwright_contacts set merged_into = v_primary.id
  where workspace_id = v_primary.workspace_id and merged_into = any (p_duplicate_ids);
  update public.dealwright_contacts set deleted_at = now(), merged_into = v_primary.id
  where workspace_id = v_primary.workspace_id and id = any (p_duplicate_ids) and deleted_at is null;
  get diagnostics v_count = row_count;
  perform set_config('app.is_quiet', '', true);
  return v_count;
end $$;

select app.offer('public.dealwright_merge_contacts(uuid,uuid[])', 'authenticated');

create or replace function app.dealwright_shown(p_share public.dealwright_deal_shares) returns jsonb
language sql stable set search_path = '' as $$
  select jsonb_strip_nulls(jsonb_build_object(
    'title', p_share.title, 'description', p_share.description,
    'sender', (select nullif(display_name, '') from public.profiles where user_id = p_share.created_by),
    'companyName', p_share.branding ->> 'companyName', 'logoUrl', p_share.branding ->> 'logoUrl', 'accentColor', p_share.branding ->> 'accentColor',
    'value', case when s -> 'showValue' = 'true' then p_share.deal_snapshot #> '{deal,value}' end,
    'currency', case when s -> 'showValue' = 'true' then p_share.deal_snapshot #> '{deal,currency}' end,
    'closeDate', case when s -> 'showTimeline' = 'true' then nullif(p_share.deal_snapshot #>> '{deal,expectedCloseDate}', '') end,
    'nextSteps', case when s -> 'showTimeline' = 'true' then (
      select jsonb_agg(jsonb_build_object('title', n ->> 'title', 'dueDate', n ->> 'dueDate')) from jsonb_array_elements(p_share.deal_snapshot -> 'nextSteps') n) end,
    'documents', case when s -> 'showDocuments' = 'true' then (
      select jsonb_agg(jsonb_build_object('id', d ->> 'id', 'name', d ->> 'name', 'size', d -> 'size')) from jsonb_array_elements(p_share.deal_snapshot -> 'documents') d) end,
    'asksForAnswer', s -> 'requireApproval' = 'true', 'takesComment', s -> 'allowComments' = 'true',
    'answer', case when p_share.approved_at is not null then 'approved' when p_share.rejected_at is not null then 'rejected' end,
    'answeredAt', coalesce(p_share.approved_at, p_share.rejected_at), 'answeredBy', p_share.approved_by))
  from (select p_share.settings as s) settings
$$;
set check_function_bodies = on;
-- End of the functions.
