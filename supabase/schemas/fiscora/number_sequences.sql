-- The next number of a company's documents. It is taken when the caller's transaction ends well: a
-- document that fails leaves no gap. Numbers that begin anew say their year or month, and so never repeat.
create or replace function app.next_number(p_company_id uuid, p_sequence_type text, p_fallback_prefix text default '') returns text
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_number_sequences;
  v_today constant date := now() at time zone 'utc';
  v_from date;
  v_label text;
  v_value text;
begin
  perform app.lock_books(p_company_id);
  insert into public.ledgra_number_sequences (company_id, sequence_type, prefix, next_number)
  values (p_company_id, p_sequence_type,
    p_fallback_prefix || case when p_fallback_prefix ~ '(^|[-/ ])$' then '' else '-' end, 1001)
  on conflict (company_id, sequence_type) do nothing;
  select * into v from public.ledgra_number_sequences
  where company_id = p_company_id and sequence_type = p_sequence_type for update;

  select case v.reset_cadence
    when 'monthly' then date_trunc('month', v_today)
    when 'yearly' then date_trunc('year', v_today - make_interval(months => fiscal_year_start - 1))
      + make_interval(months => fiscal_year_start - 1)
  end into v_from from public.ledgra_companies where id = p_company_id;
  if v_from > v.counts_from then v.next_number := 1; end if;
  v_label := case v.reset_cadence when 'monthly' then to_char(v_from, 'YYYY-MM-') when 'yearly' then to_char(v_from, 'YYYY-') end;
  loop
    v_value := concat(v.prefix, v.separator, v_label,
      lpad(v.next_number::text, greatest(v.padding, length(v.next_number::text)), '0'), v.suffix);
    v.next_number := v.next_number + 1;
    exit when not app.is_numbered(p_company_id, p_sequence_type, v_value);
  end loop;
  update public.ledgra_number_sequences
  set next_number = v.next_number, counts_from = v_from, updated_at = now() where id = v.id;
  return v_value;
end $$;

create or replace function public.ledgra_allocate_next_number(p_company_id uuid, p_sequence_type text, p_fallback_prefix text default '')
returns table (value text) language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, coalesce((select area from app.document_kinds where kind = p_sequence_type), 'accounting') || '.edit');
  return query select app.next_number(p_company_id, p_sequence_type, coalesce(p_fallback_prefix, ''));
end $$;
select app.offer('public.ledgra_allocate_next_number(uuid,text,text)', 'authenticated');
