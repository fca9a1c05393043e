-- The next number of a company's documents. It is taken when the caller's transaction ends well: a
-- document that fails leaves no gap. Numbers that begin anew say their year or month, and so never repeat.
create or replace function app.number_text(p_sequence public.ledgra_number_sequences, p_label text) returns text
language sql immutable set search_path = '' as $$
  select concat(p_sequence.prefix, p_sequence.separator, p_label,
    lpad(p_sequence.next_number::text, greatest(p_sequence.padding, length(p_sequence.next_number::text)), '0'), p_sequence.suffix)
$$;

-- The first number from the sequence's next one on that no document has. After an import thousands in a row are taken,
-- and trying one after the other would have everybody wait.
create or replace function app.next_free_number(p_sequence public.ledgra_number_sequences, p_label text) returns bigint
language plpgsql stable set search_path = '' as $$
declare
  v constant app.numbered := (select n from app.numbered n where sequence_type = p_sequence.sequence_type);
  v_free bigint;
begin
  execute format($q$
    select $3 + count(*) from (
      select n, row_number() over (order by n) as place from (
        select distinct digits::bigint as n from (
          select substr(%1$I, length($2) + 1, length(%1$I) - length($2) - length($4)) as digits from public.%2$I
          where company_id = $1 and starts_with(%1$I, $2) and right(%1$I, length($4)) = $4 and length(%1$I) > length($2) + length($4)
        ) taken where digits ~ '^\d{1,18}$' and digits = lpad(digits::bigint::text, greatest($5, length(digits::bigint::text)), '0')
      ) numbers where n >= $3
    ) row_of where n = $3 + place - 1 $q$, v.column_name, v.table_name)
  into v_free using p_sequence.company_id, concat(p_sequence.prefix, p_sequence.separator, p_label),
    p_sequence.next_number::bigint, coalesce(p_sequence.suffix, ''), p_sequence.padding;
  return v_free;
end $$;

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
  v_value := app.number_text(v, v_label);
  if app.is_numbered(p_company_id, p_sequence_type, v_value) then
    v.next_number := app.next_free_number(v, v_label);
    v_value := app.number_text(v, v_label);
  end if;
  v.next_number := v.next_number + 1;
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
