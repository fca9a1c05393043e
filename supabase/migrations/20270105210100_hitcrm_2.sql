-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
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

  -- One customer doesn't get two series of mails.
  update public.dealwright_runs set status = 'ended'
  where deal_id = any (v_found) and kind = 'sequence' and status = 'active'
    and exists (select from public.dealwright_runs where deal_id = v_primary.id and kind = 'sequence' and status = 'active');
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
set check_function_bodies = on;
-- End of the functions.
