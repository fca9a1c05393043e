-- What rounding may leave over between a payment and what is due: the smallest amount of the currency. A cent
-- is too much for a dinar, which has a thousand parts.
create function app.smallest_amount(p_currency text) returns numeric language sql immutable set search_path = '' as $$
  select 10.0 ^ -greatest(2, app.booked_digits(p_currency))
$$;

-- These functions stay as they are but for their tolerance.
do $$
declare
  v record;
  v_text text;
begin
  for v in select * from (values
    ('app.settle(text, uuid)', '0.005', 'app.smallest_amount(currency) / 2'),
    ('app.keep_paid_status()', '0.005', 'app.smallest_amount(new.currency) / 2'),
    ('app.keep_paid_status()', '0.01', 'app.smallest_amount(new.currency)'),
    ('app.payment_parts(text, jsonb, numeric)', '0.01', 'app.smallest_amount(d ->> ''currency'')'),
    ('app.settle_credit(text, uuid)', '0.005', 'app.smallest_amount(d ->> ''currency'') / 2'),
    ('app.use_credit(text, uuid, jsonb)', '0.01', 'app.smallest_amount(c ->> ''currency'')'),
    ('app.move_document(text, uuid, text, jsonb)', 'v_due > 0.01', 'v_due > app.smallest_amount(d ->> ''currency'')')
  ) x (name, old, new) loop
    v_text := pg_get_functiondef(v.name::regprocedure);
    if position(v.old in v_text) = 0 then raise exception '% has no %', v.name, v.old; end if;
    execute replace(v_text, v.old, v.new);
  end loop;
end $$;
