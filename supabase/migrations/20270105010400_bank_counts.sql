-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.ledgra_bank_lines(p_company_id uuid, p_filter jsonb default '{}', p_offset int default 0, p_limit int default 100)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare
  v_account constant uuid := nullif(p_filter ->> 'bank_account_id', '');
  v_from constant date := coalesce(nullif(p_filter ->> 'from', '')::date, '-infinity');
  v_to constant date := coalesce(nullif(p_filter ->> 'to', '')::date, 'infinity');
  v_statuses constant text[] := (select array_agg(s) from jsonb_array_elements_text(app.list(p_filter -> 'statuses')) s);
  v_type constant text := nullif(p_filter ->> 'txn_type', '');
  v_search constant text := '%' || replace(replace(replace(nullif(trim(p_filter ->> 'search'), ''), '\', '\\'), '%', '\%'), '_', '\_') || '%';
  v_scope constant text := case when v_account is null then 'company_id = $1' else 'company_id = $1 and bank_account_id = $2' end;
  v_where constant text := v_scope || ' and matched_to is null and date between $3 and $4'
    || case when v_statuses is not null then ' and status = any ($5)' else '' end
    || case when v_type is not null then ' and txn_type = $6' else '' end
    || case when v_search is not null then ' and (description ilike $7 or reference ilike $7 or category ilike $7 or amount::text like $7)' else '' end;
  v_has_balances constant boolean := v_statuses is null and v_type is null and v_search is null;
  v_rows jsonb;
  v_held jsonb;
  v_count bigint;
begin
  perform app.require_finance(p_company_id, 'banking.view');
  -- The first part tells how many there are; whoever scrolls on knows it.
  if p_offset = 0 then
    execute 'select count(*) from public.ledgra_bank_transactions where ' || v_where
    into v_count using p_company_id, v_account, v_from, v_to, v_statuses, v_type, v_search;
  end if;
  execute 'select coalesce(jsonb_agg(to_jsonb(t) || jsonb_build_object(
      ''is_matched'', exists (select from public.ledgra_bank_transactions m where m.matched_to = t.id),
      ''rule'', case when classification_source = ''rule'' then (
        select jsonb_build_object(''name'', r.name, ''reason'', a.reason) from public.ledgra_bank_rule_applications a
        left join public.ledgra_bank_rules r on r.id = a.rule_id where a.transaction_id = t.id order by a.applied_at desc limit 1) end)
      order by date desc, created_at desc, id desc), ''[]'') from (
      select * from public.ledgra_bank_transactions where ' || v_where || '
      order by date desc, created_at desc, id desc offset $8 limit $9) t'
  into v_rows using p_company_id, v_account, v_from, v_to, v_statuses, v_type, v_search, greatest(p_offset, 0), least(p_limit, 500);
  if v_has_balances and v_rows <> '[]' then
    -- What the accounts hold now, without what came after the first of these lines.
    execute 'select jsonb_object_agg(b.id, b.balance - coalesce(l.later, 0)) from public.ledgra_bank_accounts b
      left join (select bank_account_id, sum(case txn_type when ''credit'' then amount else -amount end) as later
        from public.ledgra_bank_transactions
        where ' || v_scope || ' and status <> ''excluded'' and date >= $3 and (date, created_at, id) > ($3, $4, $5) group by 1) l on l.bank_account_id = b.id
      where b.company_id = $1' || case when v_account is null then '' else ' and b.id = $2' end
    into v_held using p_company_id, v_account, (v_rows #>> '{0,date}')::date, (v_rows #>> '{0,created_at}')::timestamptz, (v_rows #>> '{0,id}')::uuid;
  end if;
  return jsonb_build_object('count', v_count, 'rows', v_rows, 'held', v_held);
end $$;

select app.offer('public.ledgra_bank_lines(uuid,jsonb,integer,integer)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
