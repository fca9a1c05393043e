-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.dealwright_guard_comment() returns trigger language plpgsql set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    new.workspace_id := (select workspace_id from public.dealwright_deals where id = new.deal_id);
    new.user_id := auth.uid();
    return new;
  end if;
  if new.content <> old.content or new.user_id <> old.user_id or new.deal_id <> old.deal_id then
    if old.user_id is distinct from auth.uid() or new.user_id <> old.user_id or new.deal_id <> old.deal_id then
      raise exception 'Only its author can change this comment.' using errcode = '42501';
    end if;
    new.is_edited := true;
  end if;
  return new;
end $$;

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

create or replace function public.dealwright_merge_deals(p_primary_id uuid, p_duplicate_ids uuid[], p_fields jsonb default '{}') returns int
language plpgsql security definer set search_path = '' as $$
declare
  v_primary public.dealwright_deals;
  v_found uuid[];
  v_table text;
  v_columns text;
begin
  select * into v_primary from public.dealwright_deals where id = p_primary_id and deleted_at is null for update;
  if v_primary.id is null then raise exception 'Primary deal not found' using errcode = 'PT404'; end if;
  perform app.dealwright_require(v_primary.workspace_id, 'editor');
  if p_primary_id = any (p_duplicate_ids) then
    raise exception 'A deal can’t be merged into itself.' using errcode = 'PT422';
  end if;
  select coalesce(array_agg(id), '{}') into v_found from (
    select id from public.dealwright_deals
    where workspace_id = v_primary.workspace_id and id = any (p_duplicate_ids) and deleted_at is null order by id for update) d;
  perform set_config('app.is_quiet', 'on', true);

  foreach v_table in array array['activities', 'deal_comments', 'deal_attachments', 'deal_shares', 'email_sends', 'runs'] loop
    execute format('update public.%I set deal_id = $1 where workspace_id = $2 and deal_id = any ($3)', 'dealwright_' || v_table)
    using v_primary.id, v_primary.workspace_id, v_found;
  end loop;
  insert into public.dealwright_deal_custom_values (deal_id, field_id, workspace_id, value)
  select distinct on (field_id) v_primary.id, field_id, workspace_id, value from public.dealwright_deal_custom_values
  where deal_id = any (v_found) order by field_id, updated_at desc
  on conflict do nothing;
  -- What the duplicates said themselves can be read in the deal's history.
  insert into public.dealwright_activities (workspace_id, deal_id, type, title, description, completed_at, created_by)
  select workspace_id, v_primary.id, 'note', left('Merged: ' || title, 1000),
    concat_ws(E'\n\n', concat_ws(' ', trim_scale(value)::text, currency), nullif(contact_email, ''), nullif(notes, '')), now(), auth.uid()
  from public.dealwright_deals where id = any (v_found);
  perform app.dealwright_count_engagement(id) from unnest(v_found || v_primary.id) id;

  select string_agg(quote_ident(key), ', ') into v_columns from jsonb_object_keys(p_fields) key
  where key in ('title', 'value', 'currency', 'company_name', 'company_id', 'contact_id', 'contact_name', 'contact_email', 'priority', 'probability');
  if v_columns is not null then
    execute format('update public.dealwright_deals set (%1$s) = (select %1$s from jsonb_populate_record(null::public.dealwright_deals, $1)) where id = $2', v_columns)
    using p_fields, v_primary.id;
  end if;
  update public.dealwright_deals set merged_into = v_primary.id
  where workspace_id = v_primary.workspace_id and merged_into = any (v_found);
  update public.dealwright_deals set deleted_at = now(), merged_into = v_primary.id where id = any (v_found);
  perform set_config('app.is_quiet', '', true);
  return cardinality(v_found);
end $$;

select app.offer('public.dealwright_merge_deals(uuid,uuid[],jsonb)', 'authenticated');

create or replace function public.dealwright_answer_share(p_share_id uuid, p_name text, p_approves boolean, p_reason text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare v_share public.dealwright_deal_shares;
begin
  update public.dealwright_deal_shares set
    approved_at = case when p_approves then now() end, approved_by = case when p_approves then left(trim(p_name), 200) end,
    rejected_at = case when not p_approves then now() end,
    rejected_reason = case when not p_approves then nullif(left(trim(p_reason), 2000), '') end
  where id = p_share_id and status = 'active' and coalesce(expires_at > now(), true) and settings -> 'requireApproval' = 'true'
    and approved_at is null and rejected_at is null
  returning * into v_share;
  if v_share.id is null then return null; end if;
  insert into public.dealwright_activities (workspace_id, deal_id, type, title, description, completed_at, created_by)
  values (v_share.workspace_id, v_share.deal_id, 'note', case when p_approves then 'Proposal accepted' else 'Proposal declined' end,
    concat_ws(': ', left(trim(p_name), 200), nullif(left(trim(p_reason), 2000), '')), now(), null);
  perform app.dealwright_notify(v_share.created_by, v_share.workspace_id, 'proposal',
    case when p_approves then 'Your proposal was accepted' else 'Your proposal was declined' end, v_share.title, v_share.deal_id);
  return app.dealwright_shown(v_share);
end $$;

select app.offer('public.dealwright_answer_share(uuid,text,boolean,text)', 'service_role');
set check_function_bodies = on;
-- End of the functions.

-- Who comments, and in which workspace, follows from the session and the deal.
drop trigger guard_comment on public.dealwright_deal_comments;
create trigger guard_comment before insert or update on public.dealwright_deal_comments
  for each row when (current_user = 'authenticated') execute function app.dealwright_guard_comment();
